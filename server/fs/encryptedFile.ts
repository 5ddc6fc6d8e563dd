// Replaces a file's content by its cipher, and back. The new content is written to a file beside it, which takes
// the old one's name only when it is complete.

import { bufferToString } from '../../common/buffers'
import { generateUID36 } from '../../common/ids'
import { decrypt, encrypt } from './crypt'
import type { CipherOutput } from './crypt'
import type { File } from './file'
import { folderOf } from './location'

export async function encryptFile(file: File, key: string, output?: CipherOutput): Promise<void> {
  await replaceContent(file, key, (content) => encrypt(content, key, { output }))
}

/** Only "buffer" reads bare cipher bytes; "base64" leaves the base64 text of the plain content. */
export async function decryptFile(file: File, key: string, output?: CipherOutput): Promise<void> {
  await replaceContent(file, key, (content) => {
    const cipher = output === 'buffer' ? content : bufferToString(content)
    // The plain content is written as bytes, since bytes that are no text would not survive as one.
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
