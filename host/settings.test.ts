import { expect, test } from 'vitest'
import { readSettings } from './settings'

test.each([
  [{ CIPHER_KEY: '' }, /CIPHER_KEY is missing/],
  [{ STRIPE_URL: 'http://cards.example' }, /STRIPE_URL must begin with https/],
  [{ FCM_URL: 'http://127.0.0.1.example' }, /FCM_URL must begin with https/],
  [{ STRIPE_URL: '/path' }, /STRIPE_URL is not the address/],
  [{ PORT: 'http' }, /PORT must be a whole number from 0 to 65535: http/],
  [{ WORKERS: 'abc' }, /WORKERS must be a whole number of at least 1/],
  [{ TRUST_PROXY: 'yes' }, /TRUST_PROXY must be "true"/],
  [{ TRUST_PROXY: 'true' }, /PUBLIC_URL is missing: the address of the proxy/],
  [{ PUBLIC_URL: 'town.example' }, /PUBLIC_URL must be an address like/],
  [{ PUBLIC_URL: 'https://town.example/app' }, /PUBLIC_URL must be .* without a path/],
  [{ SHELL_ORIGINS: "https://shell.example; script-src '*'" }, /SHELL_ORIGINS must be/],
  [{ FCM_KEY: 'secret' }, /FCM_KEY must be a record in JSON$/],
  [{ TWILIO_URL: 'api.twilio.com' }, /TWILIO_URL is not the address/],
])('the server does not start with %o', (environment, message) => {
  expect(() => readSettings({ CIPHER_KEY: 'k', ...environment }, 'postgres://h/d')).toThrow(message)
})

test.each(['postgres://town:a/b@host/d', 'postgres://town:a#b@host/d', 'host', 'mysql://host/d'])(
  'a database address like %s is refused without its password',
  (url) => {
    const read = (): unknown => readSettings({ CIPHER_KEY: 'k' }, url)
    expect(read).toThrow(/DATABASE_URL .* %2F/)
    expect(read).not.toThrow('town:a')
  },
)

test('services are the real ones unless a setting names another, which this machine may serve over http', () => {
  const environment = { CIPHER_KEY: 'k', STRIPE_URL: 'http://localhost:4000/' }
  expect(readSettings(environment, 'postgres://h/d').services).toMatchObject({
    stripeUrl: 'http://localhost:4000',
    sendGridUrl: 'https://api.sendgrid.com',
    sendGridKey: '',
  })
})
