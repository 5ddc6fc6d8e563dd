// Enciphers a file's content, and deciphers it again. The new content goes into a second file, which replaces the old
// one only when it is complete.

import { bufferToString } from '../../common/buffers'
import { generateUID36 } from '../../common/ids'
import { decrypt, encrypt } from './crypt'
import type { CipherOutput } from './crypt'
import type { File } from './file'
import { folderOf } from './location'

export async function encryptFile(file: File, key: string, output?: CipherOutput): Promise<void> {
  await replaceContent(file, key, (content) => encrypt(content, key, { output }))
}

/** Only with "buffer" are the file's bytes read as the cipher. "base64" leaves the plain content in base64. */
export async function decryptFile(file: File, key: string, output?: CipherOutput): Promise<void> {
  await replaceContent(file, key, (content) => {
    const cipher = output === 'buffer' ? content : bufferToString(content)
    // The plain content is written as bytes, because not all bytes survive a conversion to text.
    return output === 'base64' ? decrypt(cipher, key, { output }) : decrypt(cipher, key, { output: 'buffer' })
  })
}

async function replaceContent(
  file: File,
  key: string,
  convert: (content: Uint8Array) => Promise<string | Uint8Array>,
): Promise<void> {
  if (!key) throw new Error('Missing key')
  const converted = await convert(await file.readContent())
  const replacement = file.fs.file(folderOf(file.path) + generateUID36(), file.type)
  try {
    await replacement.create()
    if (converted.length > 0) await replacement.write(converted)
    await replacement.close()
    await replacement.rename(file.name())
  } catch (error) {
    await replacement.close().catch(() => {})
    await replacement.removeIfThere().catch(() => {})
    throw error
  }
  file.fs.tempFiles.delete(replacement)
}
