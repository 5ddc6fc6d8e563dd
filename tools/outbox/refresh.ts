// Runs in the outbox's page. It adds new messages as they come, and doesn't touch the others.

const PARTS = ['nav', 'main']
const INTERVAL = 2000

async function refresh(): Promise<void> {
  const answer = await fetch(location.href).catch(() => null)
  if (!answer?.ok) return
  const fresh = new DOMParser().parseFromString(await answer.text(), 'text/html')
  document.body.className = fresh.body.className
  for (const name of PARTS) {
    const [old, current] = [document.querySelector(name), fresh.querySelector(name)]
    if (old && current && old.innerHTML !== current.innerHTML) old.innerHTML = current.innerHTML
  }
}

setInterval(() => {
  refresh().catch((error: unknown) => console.error(error))
}, INTERVAL)
