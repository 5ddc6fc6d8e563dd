/*
 * Checks ciphers, key pairs and digests against the openssl program, so that a mistake made alike
 * in enciphering and deciphering still shows. The cipher tests hand openssl the raw vector and key
 * from `keyBytes`, not the key text. An openssl command must be installed: `execFileSync` throws
 * when it is absent or fails.
 */
import { execFileSync } from 'node:child_process'
import { expect, onTestFinished, test, vi } from 'vitest'
import { base64ToBuffer, bufferToHex, stringToBuffer } from '../../common/buffers'
import * as Crypt from './crypt'

/**
 * The bytes that a key of any length stands for: 16 of the vector, 32 of the key. Worked out independently of the code.
 */
function keyBytes(key: string): Uint8Array {
  if (key.length === 64) return base64ToBuffer(key)
  // "abc" gives these three letters and 45 times "a". Cutting by characters equals cutting by
  // bytes only while the keys are ASCII.
  return stringToBuffer(key.slice(0, 48).padEnd(48, 'a'))
}

/**
 * One key for each way to 48 bytes: 3 characters are filled up, 48 fit exactly, 70 are cut, and 64
 * are decoded as base64.
 */
const KEYS = ['abc', 'k'.repeat(48), '0123456789'.repeat(7), await Crypt.generateKey()]

test.each(KEYS)('openssl reads and writes the ciphers of the key %s', async (key) => {
  const bytes = keyBytes(key)
  const openssl = (mode: string, input: Uint8Array): Buffer => {
    const [iv, password] = [bufferToHex(bytes.subarray(0, 16)), bufferToHex(bytes.subarray(16))]
    return execFileSync('openssl', ['enc', mode, '-aes-256-cbc', '-K', password, '-iv', iv], { input })
  }
  // Holds characters of one, two, three and four bytes in UTF-8.
  const text = 'Perché no? € 🍕'
  expect(openssl('-d', await Crypt.encrypt(text, key, { output: 'buffer' })).toString()).toBe(text)
  expect(await Crypt.decrypt(openssl('-e', stringToBuffer(text)).toString('base64'), key)).toBe(text)
})

test('wrong keys and missing data are refused', async () => {
  // Upper case must alter bytes after the first 16. A change in the vector alone would garble the
  // first block without an error.
  const key = 'a key that reaches past the vector'
  const cipher = await Crypt.encrypt('secret of the shop', key)
  await expect(Crypt.decrypt(cipher, key.toUpperCase())).rejects.toThrow()
  await expect(Crypt.encrypt('x', '')).rejects.toThrow('key cannot be null')
  await expect(Crypt.encrypt('', 'abc')).rejects.toThrow('No data to encrypt')
  // Empty bytes count as data, unlike empty text; padding makes them one full block.
  expect(await Crypt.encrypt(new Uint8Array(), 'abc', { output: 'buffer' })).toHaveLength(16)
})

test('a key pair opens what it closed, and openssl accepts its keys', async () => {
  const { publicKey, privateKey } = await Crypt.generateKeyPair()
  const cipher = await Crypt.publicEncrypt('ciao', publicKey)
  expect(await Crypt.privateDecrypt(cipher, privateKey)).toBe('ciao')
  expect(execFileSync('openssl', ['pkey', '-pubout'], { input: privateKey }).toString().trim()).toBe(
    publicKey,
  )
})

test('digests are those that other programs compute', async () => {
  expect(await Crypt.computeHash('abc')).toBe(
    'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad',
  )
  expect(await Crypt.computeHash({ a: 1 })).toBe(await Crypt.computeHash('{"a":1}'))
  const hash = execFileSync('openssl', ['dgst', '-sha256', '-hmac', 'salt', '-binary'], { input: 'password' })
  expect(await Crypt.hashPassword('password', 'salt')).toBe(hash.toString('base64'))
  expect(await Crypt.hashPassword('password', 'salt', 'hex')).toBe(hash.toString('hex').toUpperCase())
  expect(Crypt.createSalt('hex')).toMatch(/^[0-9A-F]{32}$/)
})

test('whoever opens an app without https, as from a phone in the own network, reads what it lacks there', async () => {
  // `subtle()` looks at the global on each call, so a stub set after the import still works.
  vi.stubGlobal('crypto', {})
  onTestFinished(() => void vi.unstubAllGlobals())
  await expect(Crypt.computeHash('abc')).rejects.toThrow('https')
})
