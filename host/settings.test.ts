import { expect, test } from 'vitest'
import { mustBeOwnAddress, mustBeUsable, readSettings } from './settings'

const NEEDED = { CIPHER_KEY: 'k', DATA_DIR: '/data' }

test.each([
  [{ CIPHER_KEY: '' }, /CIPHER_KEY is missing/],
  [{ DATA_DIR: '' }, /DATA_DIR must be the full path/],
  [{ DATA_DIR: 'data' }, /DATA_DIR must be the full path/],
  [{ STRIPE_URL: 'http://cards.example' }, /STRIPE_URL must begin with https/],
  [{ FCM_URL: 'http://127.0.0.1.example' }, /FCM_URL must begin with https/],
  [{ STRIPE_URL: '/path' }, /STRIPE_URL is not the address/],
  [{ PORT: 'http' }, /PORT must be a whole number from 0 to 65535: http/],
  [{ WORKERS: '100000' }, /WORKERS must be a whole number from 1 to/],
  [{ TRUST_PROXY: 'yes' }, /TRUST_PROXY must be "true"/],
  [{ TRUST_PROXY: 'true' }, /PUBLIC_URL is missing: the address of the proxy/],
  [{ PUBLIC_URL: 'town.example' }, /PUBLIC_URL must be an address like/],
  [{ PUBLIC_URL: 'https://town.example/app' }, /PUBLIC_URL must be .* without a path/],
  [{ SHELL_ORIGINS: "https://shell.example; script-src '*'" }, /SHELL_ORIGINS must be/],
  [{ SCRIPT_ORIGINS: 'https://partner.example”' }, /SCRIPT_ORIGINS must be/],
  [{ STATEMENT_TIME: '30' }, /STATEMENT_TIME must be a whole number of milliseconds/],
  [{ UPLOAD_LIMIT: '10' }, /UPLOAD_LIMIT must be a whole number of bytes/],
  [{ FCM_KEY: 'secret' }, /FCM_KEY must be a service account[^:]*: a record [^:]*$/],
  [{ FCM_KEY: 'null' }, /FCM_KEY must be a service account/],
  [{ APPLE_SCRIPT_URL: 'apple.example' }, /APPLE_SCRIPT_URL is not the address/],
  [{ PRIVATE_HOSTS: 'http://10.0.0.5/' }, /PRIVATE_HOSTS must be one or more hosts/],
  [{ PUSH_CONTACT: 'town' }, /PUSH_CONTACT must be "mailto:"/],
  [{ MAIL_SENDER: 'a@town.example b@town.example' }, /MAIL_SENDER must be a mail address/],
  [{ MAIL_ALERTS: 'a@town.example,b@town.example' }, /MAIL_ALERTS must be one or more mail addresses/],
  [{ TWILIO_URL: 'api.twilio.com' }, /TWILIO_URL is not the address/],
])('the server does not start with %o', (environment, message) => {
  expect(() => readSettings({ ...NEEDED, ...environment }, 'postgres://h/d')).toThrow(message)
})

test.each(['postgres://town:a/b@host/d', 'postgres://town:a#b@host/d', 'host', 'mysql://host/d'])(
  'a database address like %s is refused without its password',
  (url) => {
    const read = (): unknown => readSettings(NEEDED, url)
    expect(read).toThrow(/DATABASE_URL .* %2F/)
    expect(read).not.toThrow('town:a')
  },
)

test('a folder or an address that this machine does not have is refused', async () => {
  await expect(mustBeUsable('/proc/town/data')).rejects.toThrow(/DATA_DIR names a folder/)
  await expect(mustBeOwnAddress('192.0.2.1')).rejects.toThrow(/BIND must be an address of this machine/)
})

test('services are the real ones unless a setting names another, which this machine may serve over http', () => {
  const environment = { ...NEEDED, STRIPE_URL: 'http://localhost:4000/' }
  expect(readSettings(environment, 'postgres://h/d').services).toMatchObject({
    stripeUrl: 'http://localhost:4000',
    sendGridUrl: 'https://api.sendgrid.com',
    sendGridKey: '',
  })
})
