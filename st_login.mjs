import { phone, end } from '/work/tools/phone.mjs'
const o = 'http://localhost:4320'
const p = await phone(o); await p.ready(); await p.page.waitForTimeout(1000)
console.log(await p.page.evaluate(() => JSON.stringify({ ...localStorage })).then((s) => s.slice(0, 600)))
await p.page.evaluate(() => { const exp = Date.now() / 1000 + 1e6; for (const [k, v] of [['vykUser', 'ada'], ['vykPwd', 'wrong']]) localStorage.setItem('lscookie-' + k, JSON.stringify({ value: v, expiry: exp })) })
await p.page.reload(); await p.page.waitForTimeout(4000)
console.log((await p.text()).slice(0, 400)); console.log(await p.page.evaluate(() => Object.keys(localStorage).filter((k) => /vyk/.test(k)).map((k) => k + localStorage[k].slice(0, 60))))
await p.shot('/tmp/st/login.png'); console.log(p.errors.slice(0, 5)); await end()
