// Texts, bytes, hexadecimal and base64, alike in the page and on the server.

export type TextEncodingName = string

/** Any sequence of bytes, whatever holds it. */
export type Bytes = ArrayBuffer | ArrayBufferView

const encoder = new TextEncoder()

/** "ascii" writes the low 8 bits of each 16-bit unit; every other name means UTF-8. */
export function stringToBuffer(text: string, encoding: TextEncodingName = 'utf-8'): Uint8Array<ArrayBuffer> {
  if (encoding.toLowerCase() !== 'ascii') return encoder.encode(text)
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return bytes
}

export function bufferToString(buffer: Bytes, encoding: TextEncodingName = 'utf-8'): string {
  const bytes = toBytes(buffer)
  return encoding.toLowerCase() === 'ascii' ? latin1(bytes) : new TextDecoder().decode(bytes)
}

export function bufferToHex(buffer: Bytes): string {
  let hex = ''
  for (const byte of toBytes(buffer)) hex += byte.toString(16).padStart(2, '0')
  return hex
}

/** A lone last digit is ignored. */
export function hexToBuffer(hex: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(Math.floor(hex.length / 2))
  for (let i = 0; i < bytes.length; i++) bytes[i] = Number.parseInt(hex.slice(2 * i, 2 * i + 2), 16)
  return bytes
}

export function bufferToBase64(buffer: Bytes): string {
  return btoa(latin1(toBytes(buffer)))
}

export function base64ToBuffer(base64: string): Uint8Array<ArrayBuffer> {
  return stringToBuffer(atob(base64), 'ascii')
}

/** A text is first turned into bytes with the encoding. */
export function toBase64(value: Bytes | string, options: { encoding?: TextEncodingName } = {}): string {
  return bufferToBase64(typeof value === 'string' ? stringToBuffer(value, options.encoding) : value)
}

export function fromBase64(base64: string, options: { encoding?: TextEncodingName } = {}): string {
  return bufferToString(base64ToBuffer(base64), options.encoding)
}

/** A copy of the bytes with a buffer of its own. */
export function bufferToArrayBuffer(buffer: Bytes): ArrayBuffer {
  return toBytes(buffer).slice().buffer
}

export function compareArrayBuffers(a: Bytes, b: Bytes): boolean {
  if (a === b) return true
  const left = toBytes(a)
  const right = toBytes(b)
  return left.length === right.length && left.every((byte, i) => byte === right[i])
}

export function toBytes(buffer: Bytes): Uint8Array {
  return ArrayBuffer.isView(buffer)
    ? new Uint8Array(buffer.buffer, buffer.byteOffset, buffer.byteLength)
    : new Uint8Array(buffer)
}

function latin1(bytes: Uint8Array): string {
  // A call takes only so many arguments, so the text is made in pieces.
  let text = ''
  for (let i = 0; i < bytes.length; i += 0x8000) text += String.fromCharCode(...bytes.subarray(i, i + 0x8000))
  return text
}
