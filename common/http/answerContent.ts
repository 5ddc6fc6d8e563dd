// The rules for the body of an answer, for every driver.

import { stringToBuffer } from '../buffers'

/** Whether a download's answer is the file. With other answers comes the reason why there is none. */
export function bringsFile(status = 0): boolean {
  return status >= 200 && status < 300
}

/** The text in the character set that the header names. */
export function decodeText(bytes: Uint8Array, contentType?: string): string {
  return decoderFor(contentType).decode(bytes)
}

/** A text in UTF-8, in which phones read their files, and all else as it is. */
export function textInUtf8(bytes: Uint8Array<ArrayBuffer>, contentType = ''): Uint8Array<ArrayBuffer> {
  const decoder = decoderFor(contentType)
  const isForeign = contentType.includes('text') && decoder.encoding !== 'utf-8'
  return isForeign ? stringToBuffer(decoder.decode(bytes)) : bytes
}

export function decoderFor(contentType = ''): TextDecoder {
  const charset = /charset="?([^;"\s]+)/i.exec(contentType)?.[1]
  try {
    return new TextDecoder(charset ?? 'utf-8')
  } catch {
    // Nobody knows a character set of this name.
    return new TextDecoder()
  }
}
