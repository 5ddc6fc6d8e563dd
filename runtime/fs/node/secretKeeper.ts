// Seals a text for a partner with an RSA key, and opens what was sealed for us. A random password enciphers the text, and
// travels enciphered under the partner's public key.

import {
  constants,
  createCipheriv,
  createDecipheriv,
  createHash,
  privateDecrypt,
  publicEncrypt,
  randomBytes,
} from 'node:crypto'
import { readFile } from 'node:fs/promises'

export interface SealedSecret {
  readonly symkey: string
  readonly ciphertext: string
  readonly encoding?: BufferEncoding
}

const AES = 'aes-256-cbc'
const [KEY_BYTES, VECTOR_BYTES] = [32, 16]
const PASSWORD_BYTES = 256

export const SecretKeeper = {
  encryptAES(password: string | Uint8Array, plaintext: string, encoding: BufferEncoding = 'utf8'): string {
    const { key, vector } = derive(password)
    const cipher = createCipheriv(AES, key, vector)
    return cipher.update(plaintext, encoding, 'hex') + cipher.final('hex')
  },

  decryptAES(password: string | Uint8Array, ciphertext: string, encoding: BufferEncoding = 'utf8'): string {
    const { key, vector } = derive(password)
    const decipher = createDecipheriv(AES, key, vector)
    return Buffer.concat([decipher.update(ciphertext, 'hex'), decipher.final()]).toString(encoding)
  },

  /** The key must have at least 2,384 bits. */
  async encryptSecret(keyPath: string, plaintext: string, encoding?: BufferEncoding): Promise<SealedSecret> {
    const password = randomBytes(PASSWORD_BYTES)
    const symkey = publicEncrypt(padded(await readFile(keyPath)), password).toString('base64')
    const ciphertext = SecretKeeper.encryptAES(password.toString('latin1'), plaintext, encoding)
    return { symkey, ciphertext, ...(encoding ? { encoding } : {}) }
  },

  async decryptSecret(keyPath: string, { symkey, ciphertext, encoding }: SealedSecret): Promise<string> {
    const password = privateDecrypt(padded(await readFile(keyPath)), Buffer.from(symkey, 'base64'))
    return SecretKeeper.decryptAES(password.toString('latin1'), ciphertext, encoding)
  },
}

const padded = (key: Buffer) => ({ key, padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha1' })

/** Partners derive key and vector in this old way: MD5 sums, each of the one before it and the password. */
function derive(password: string | Uint8Array): { key: Buffer; vector: Buffer } {
  const sums: Buffer[] = []
  while (sums.length * VECTOR_BYTES < KEY_BYTES + VECTOR_BYTES)
    sums.push(
      createHash('md5')
        .update(sums.at(-1) ?? '')
        .update(password)
        .digest(),
    )
  const bytes = Buffer.concat(sums)
  return { key: bytes.subarray(0, KEY_BYTES), vector: bytes.subarray(KEY_BYTES) }
}
