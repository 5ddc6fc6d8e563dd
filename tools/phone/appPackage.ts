// Packs the app for launchers, which install it on phones, and signs the record that tells them of it.

import { zip } from 'fflate'
import type { Metafile } from 'esbuild'
import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto'
import { mkdir, readdir, readFile } from 'node:fs/promises'
import { join, relative, resolve } from 'node:path'
import { promisify } from 'node:util'
import { signedText } from '../../common/launcher'
import type { AppConfig } from '../../common/launcher'
import { COMPRESSED } from '../../host/pages/publicFiles'
import { keptSecret } from '../keptSecret'

const FOLDERS = ['client', 'server', 'resources']
/** Pages for people without a launcher. */
const LEFT_OUT = /\.map$|^client\/(index|gallery|development|updating|cache|notifications)\b/
const CHUNKS = 'client/chunks/'
const CURVE = 'prime256v1'

export interface AppPackage {
  content: Uint8Array
  /** SHA-256, in hexadecimal digits. */
  digest: string
}

/** `pages`: the run of the bundler that made the scripts of the page for launchers. */
export async function packApp(publicFolder: string, pages: Metafile): Promise<AppPackage> {
  const scripts = new Set(Object.keys(pages.outputs).map((path) => relative(publicFolder, resolve(path))))
  const lists = await Promise.all(
    FOLDERS.map(async (folder) => {
      const entries = await readdir(join(publicFolder, folder), { recursive: true, withFileTypes: true })
      return entries
        .filter((entry) => entry.isFile())
        .map((entry) => relative(publicFolder, join(entry.parentPath, entry.name)))
    }),
  )
  const paths = lists
    .flat()
    .filter((path) => !COMPRESSED.test(path) && !LEFT_OUT.test(path))
    .filter((path) => !path.startsWith(CHUNKS) || scripts.has(path))
    .toSorted()
  const files = await Promise.all(
    paths.map(async (path) => [path, await readFile(join(publicFolder, path))] as const),
  )
  // With the time of each file, the same app would give another package each time.
  const content = await promisify<Record<string, Uint8Array>, { mtime: Date }, Uint8Array>(zip)(
    Object.fromEntries(files),
    { mtime: new Date(2000, 0) },
  )
  return { content, digest: createHash('sha256').update(content).digest('hex') }
}

/** `key`: the publisher's private key, as PEM. */
export function signRecord(record: AppConfig, key: string): AppConfig {
  const signature = sign('sha256', Buffer.from(signedText(record)), { key, dsaEncoding: 'ieee-p1363' })
  return { ...record, signature: signature.toString('base64') }
}

/** The form in which launchers know a publisher. */
export function publicKeyOf(key: string): string {
  return createPublicKey(createPrivateKey(key)).export({ type: 'spki', format: 'der' }).toString('base64')
}

/**
 * The key from the file that PACKAGE_KEY names. Launchers only install what is signed with the key that they were built with.
 * Without the setting, one is drawn and kept in the folder of the data.
 */
export async function publisherKey(dataFolder: string): Promise<string> {
  const file = process.env.PACKAGE_KEY
  if (file) return readPublisherKey(file)
  await mkdir(dataFolder, { recursive: true })
  return keptSecret(join(dataFolder, 'package-key.pem'), drawPublisherKey)
}

async function readPublisherKey(file: string): Promise<string> {
  try {
    const key = await readFile(file, 'utf8')
    if (createPrivateKey(key).asymmetricKeyDetails?.namedCurve === CURVE) return key
  } catch {
    // The sentence below says what is missing.
  }
  throw new Error(`The setting PACKAGE_KEY must name a file with a private key for the curve P-256: ${file}`)
}

export function drawPublisherKey(): string {
  const { privateKey } = generateKeyPairSync('ec', { namedCurve: CURVE })
  return privateKey.export({ type: 'pkcs8', format: 'pem' }) as string
}
