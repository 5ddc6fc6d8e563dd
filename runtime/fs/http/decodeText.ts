// Reads the text of an answer in the character set that its header names.

export function decodeText(bytes: Uint8Array, contentType = ''): string {
  const charset = /charset="?([^;"\s]+)/i.exec(contentType)?.[1]
  try {
    return new TextDecoder(charset ?? 'utf-8').decode(bytes)
  } catch {
    // Nobody knows a character set of this name.
    return new TextDecoder().decode(bytes)
  }
}
