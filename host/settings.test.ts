import { expect, test } from 'vitest'
import { readSettings } from './settings'

test.each([
  [{ CIPHER_KEY: '' }, /CIPHER_KEY is missing/],
  [{ STRIPE_URL: 'http://cards.example' }, /STRIPE_URL must begin with https/],
  [{ FCM_URL: 'http://127.0.0.1.example' }, /FCM_URL must begin with https/],
  [{ STRIPE_URL: '/path' }, /STRIPE_URL is not the address/],
  [{ TWILIO_URL: 'api.twilio.com' }, /TWILIO_URL is not the address/],
])('the server does not start with %o', (environment, message) => {
  expect(() => readSettings({ CIPHER_KEY: 'k', ...environment }, 'postgres://h/d')).toThrow(message)
})

test('services are the real ones unless a setting names another, which this machine may serve over http', () => {
  const environment = { CIPHER_KEY: 'k', STRIPE_URL: 'http://localhost:4000/' }
  expect(readSettings(environment, 'postgres://h/d').services).toMatchObject({
    stripeUrl: 'http://localhost:4000',
    sendGridUrl: 'https://api.sendgrid.com',
    sendGridKey: '',
  })
})
