import { expect, test } from 'vitest'
import { fromCookie, toCookie } from './cookieText'

test.each(['{"nome":"Niccolò; detto \'Nic\'"}', '100%; 5%25\n😀', ''])(
  'the cookie %j comes back as it was',
  (text) => {
    const cookie = toCookie(text)
    expect(cookie).toMatch(/^[ -:<-~]*$/)
    expect(fromCookie(cookie)).toBe(text)
  },
)

test('the cookies of others stay as they are', () => {
  expect(fromCookie('a%FFb')).toBe('a%FFb')
  expect(toCookie('a=b/c+d==')).toBe('a=b/c+d==')
})

test('a text that an app has cut in the middle of an emoji ends with the sign for what is lost', () => {
  expect(fromCookie(toCookie('Ciao 😀'.slice(0, -1)))).toBe('Ciao \uFFFD')
})
