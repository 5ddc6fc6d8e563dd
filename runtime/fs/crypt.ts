// Ciphers, digests and random values. Page and server give the same results, so that each can open what the other has
// enciphered. Stored logins are found by their enciphered text: the formats must never change.

import {
  base64ToBuffer,
  bufferToBase64,
  bufferToHex,
  bufferToString,
  stringToBuffer,
  toBytes,
} from '../../common/buffers'
import type { Bytes } from '../../common/buffers'

/**
 * "buffer" gives bytes, "base64" gives text. Without a choice, enciphering gives base64 and deciphering gives plain
 * text.
 */
export type CipherOutput = 'buffer' | 'base64'

export interface CipherOptions {
  output?: CipherOutput
}

export interface KeyRecord {
  iv: Uint8Array<ArrayBuffer>
  password: CryptoKey
}

/** PEM texts: PKCS #8 and SubjectPublicKeyInfo. */
export interface KeyPair {
  privateKey: string
  publicKey: string
}

/**
 * A key is a text of 64 characters in base64: 16 bytes of initialisation vector and 32 bytes of key. A setting should
 * hold the full length, because the first 16 bytes aren't secret.
 */
const KEY_TEXT_LENGTH = 64
const KEY_BYTES = 48
const VECTOR_BYTES = 16
const FILLER = 0x61

const AES = { name: 'AES-CBC', length: 256 } as const
const RSA = { name: 'RSA-OAEP', hash: 'SHA-1' } as const

export async function generateKey(): Promise<string> {
  const password = await subtle().generateKey(AES, true, ['encrypt', 'decrypt'])
  return exportKey({ iv: crypto.getRandomValues(new Uint8Array(VECTOR_BYTES)), password })
}

export async function exportKey(key: KeyRecord): Promise<string> {
  const password = new Uint8Array(await subtle().exportKey('raw', key.password))
  const bytes = new Uint8Array(key.iv.length + password.length)
  bytes.set(key.iv)
  bytes.set(password, key.iv.length)
  return bufferToBase64(bytes)
}

export async function importKey(keyText: string): Promise<KeyRecord> {
  if (!keyText) throw new Error('Invalid key')
  const bytes = base64ToBuffer(keyText)
  const password = bytes.slice(VECTOR_BYTES)
  return {
    iv: bytes.slice(0, VECTOR_BYTES),
    password: await subtle().importKey('raw', password, AES, true, ['encrypt', 'decrypt']),
  }
}

export function encrypt(data: string | Bytes, key: string, options: { output: 'buffer' }): Promise<Uint8Array>
export function encrypt(data: string | Bytes, key: string, options?: { output?: 'base64' }): Promise<string>
export function encrypt(
  data: string | Bytes,
  key: string,
  options?: CipherOptions,
): Promise<string | Uint8Array>
export async function encrypt(
  data: string | Bytes,
  key: string,
  options: CipherOptions = {},
): Promise<string | Uint8Array> {
  const { iv, password } = await adaptedKey(key)
  if (isMissing(data)) throw new Error('No data to encrypt')
  const cipher = await subtle().encrypt({ name: AES.name, iv }, password, plainBytes(data))
  return options.output === 'buffer' ? new Uint8Array(cipher) : bufferToBase64(cipher)
}

export function decrypt(data: string | Bytes, key: string, options: { output: 'buffer' }): Promise<Uint8Array>
export function decrypt(data: string | Bytes, key: string, options?: { output?: 'base64' }): Promise<string>
export function decrypt(
  data: string | Bytes,
  key: string,
  options?: CipherOptions,
): Promise<string | Uint8Array>
export async function decrypt(
  data: string | Bytes,
  key: string,
  options: CipherOptions = {},
): Promise<string | Uint8Array> {
  const { iv, password } = await adaptedKey(key)
  if (isMissing(data)) throw new Error('No data to decrypt')
  return plainOutput(await subtle().decrypt({ name: AES.name, iv }, password, cipherBytes(data)), options)
}

export async function generateKeyPair(): Promise<KeyPair> {
  const algorithm = { ...RSA, modulusLength: 2048, publicExponent: Uint8Array.of(1, 0, 1) }
  const { privateKey, publicKey } = await subtle().generateKey(algorithm, true, ['encrypt', 'decrypt'])
  return {
    privateKey: pem('PRIVATE KEY', await subtle().exportKey('pkcs8', privateKey)),
    publicKey: pem('PUBLIC KEY', await subtle().exportKey('spki', publicKey)),
  }
}

export async function publicEncrypt(
  data: string | Bytes,
  publicKey: string,
  options: CipherOptions = {},
): Promise<string | Uint8Array> {
  if (!publicKey) throw new Error('Invalid public key')
  const key = await subtle().importKey('spki', pemToBuffer(publicKey), RSA, false, ['encrypt'])
  const cipher = await subtle().encrypt(RSA, key, plainBytes(data))
  return options.output === 'buffer' ? new Uint8Array(cipher) : bufferToBase64(cipher)
}

export async function privateDecrypt(
  data: string | Bytes,
  privateKey: string,
  options: CipherOptions = {},
): Promise<string | Uint8Array> {
  if (!privateKey) throw new Error('Invalid private key')
  const key = await subtle().importKey('pkcs8', pemToBuffer(privateKey), RSA, false, ['decrypt'])
  return plainOutput(await subtle().decrypt(RSA, key, cipherBytes(data)), options)
}

/** The DER bytes between the marker lines. */
function pemToBuffer(pemText: string): Uint8Array<ArrayBuffer> {
  const lines = pemText.split('\n').map((line) => line.trim())
  return base64ToBuffer(lines.filter((line) => !line.startsWith('-----')).join(''))
}

/**
 * SHA-256 in lower-case hexadecimal. Values that aren't text are written as JSON first, so the order of members
 * matters.
 */
export async function computeHash(value: unknown): Promise<string> {
  const text = typeof value === 'string' ? value : JSON.stringify(value)
  return bufferToHex(await subtle().digest('SHA-256', stringToBuffer(text)))
}

/** HMAC of the password. The key is the salt's text itself, which isn't decoded. "hex" gives capitals. */
export async function hashPassword(
  password: string,
  salt: string,
  format: 'base64' | 'hex' = 'base64',
): Promise<string> {
  const algorithm = { name: 'HMAC', hash: 'SHA-256' }
  const key = await subtle().importKey('raw', stringToBuffer(salt), algorithm, false, ['sign'])
  return textForm(await subtle().sign('HMAC', key, stringToBuffer(password)), format)
}

export function createSalt(format: 'base64' | 'hex' = 'base64'): string {
  return textForm(crypto.getRandomValues(new Uint8Array(16)), format)
}

function subtle(): SubtleCrypto {
  const { subtle: engine } = crypto as { subtle?: SubtleCrypto }
  if (!engine) throw new Error('Browsers have no ciphers and digests for pages without https')
  return engine
}

/**
 * Makes a key from any text. 64 characters are a complete key; a shorter text is filled up to 48 bytes, and of a longer
 * one the first 48 count.
 */
async function adaptedKey(key: string): Promise<KeyRecord> {
  if (!key) throw new Error('key cannot be null')
  if (key.length === KEY_TEXT_LENGTH) return importKey(key)
  const bytes = stringToBuffer(key)
  if (key.length < KEY_TEXT_LENGTH && bytes.length <= KEY_BYTES) {
    const filled = new Uint8Array(KEY_BYTES).fill(FILLER)
    filled.set(bytes)
    return importKey(bufferToBase64(filled))
  }
  // The bytes go through text and back, because stored data was made that way. A character that was cut in half makes
  // the key invalid.
  return importKey(bufferToBase64(stringToBuffer(bufferToString(bytes.subarray(0, KEY_BYTES)))))
}

function isMissing(data: string | Bytes | null | undefined): boolean {
  return data === null || data === undefined || data === ''
}

function plainBytes(data: string | Bytes): Uint8Array<ArrayBuffer> {
  return typeof data === 'string' ? stringToBuffer(data) : toBytes(data).slice()
}

function cipherBytes(data: string | Bytes): Uint8Array<ArrayBuffer> {
  return typeof data === 'string' ? base64ToBuffer(data) : toBytes(data).slice()
}

function plainOutput(plain: ArrayBuffer, { output }: CipherOptions): string | Uint8Array {
  if (output === 'buffer') return new Uint8Array(plain)
  return output === 'base64' ? bufferToBase64(plain) : bufferToString(plain)
}

function textForm(bytes: Bytes, format: 'base64' | 'hex'): string {
  return format === 'hex' ? bufferToHex(bytes).toUpperCase() : bufferToBase64(bytes)
}

function pem(label: string, der: ArrayBuffer): string {
  const lines = bufferToBase64(der).match(/.{1,64}/g) ?? []
  return [`-----BEGIN ${label}-----`, ...lines, `-----END ${label}-----`].join('\n')
}
