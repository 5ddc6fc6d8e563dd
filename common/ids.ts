// The three text forms of a 128-bit identifier and the conversions between them.
//
// UID24: base64 of the 16 bytes. UID36: GUID text. UID20: four groups of five base-85 digits over the GUID's
// mixed-endian binary form, so a UID20 and a UID24 of the same GUID hold the bytes in different order.

import { base64ToBuffer, bufferToBase64, bufferToHex, hexToBuffer } from './buffers'
import { plainText } from './texts'
import { isNull } from './values'

const BASE85_FIRST_CODE = 40

/** For each byte of the GUID's binary form, where its digit pair stands in the 36-character text. */
const GUID_BYTE_POSITIONS = [6, 4, 2, 0, 11, 9, 16, 14, 19, 21, 24, 26, 28, 30, 32, 34]

const GUID_PATTERN = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i

/** Random bytes for the next identifiers. Drawing some for each takes ten times as long as all the rest. */
const random = new Uint8Array(1024)
let drawn = random.length

export function generateUID24(): string {
  if (drawn === random.length) {
    crypto.getRandomValues(random)
    drawn = 0
  }
  return bufferToBase64(random.subarray(drawn, (drawn += 16)))
}

/** A random version-4 GUID text, in upper case. */
export function generateUID36(): string {
  // The cloud makes many at once in this way. Browsers only offer it to safe pages.
  if ((crypto as Partial<Crypto>).randomUUID) return crypto.randomUUID().toUpperCase()
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return dashed(bufferToHex(bytes)).toUpperCase()
}

export function generateUID20(): string {
  return UID36ToUID20(generateUID36())
}

/** A new identifier in the form that has this length; nothing for other lengths. */
export function generateUID(length: number | undefined): string | undefined {
  switch (length) {
    case 20:
      return generateUID20()
    case 24:
      return generateUID24()
    case 36:
      return generateUID36()
  }
  return undefined
}

export function UID36ToUID20(uid36: string): string {
  const bytes = Uint8Array.from(GUID_BYTE_POSITIONS, (at) => Number.parseInt(uid36.slice(at, at + 2), 16))
  const digits: string[] = []
  for (let group = 0; group < 4; group++) encode85(bytes, digits, group)
  return digits.join('')
}

export function UID20ToUID36(uid20: string): string {
  const bytes = new Uint8Array(16)
  for (let group = 0; group < 4; group++) decode85(uid20, bytes, group)
  const text = Array.from({ length: 36 }, () => '-')
  for (const [index, at] of GUID_BYTE_POSITIONS.entries()) {
    const pair = hexFull(bytes[index]!, 2)
    text[at] = pair[0]!
    text[at + 1] = pair[1]!
  }
  return text.join('')
}

export function UID36ToUID24(uid36: string): string {
  return bufferToBase64(hexToBuffer(uid36.replaceAll('-', '')))
}

export function UID24ToUID36(uid24: string): string {
  // A text that is no identifier gets the form of one, too. It then matches nothing.
  const digits = uid24.slice(0, 22).replace(/[^A-Za-z0-9+/]/g, 'A')
  return dashed(bufferToHex(base64ToBuffer(`${digits}==`)))
}

/** Converts an identifier to the form of the wanted length; unchanged where no conversion exists. */
export function convertUID(uid: string, length: number): string {
  if (uid.length === 36 && length === 20) return UID36ToUID20(uid)
  if (uid.length === 20 && length === 36) return UID20ToUID36(uid)
  if (uid.length === 36 && length === 24) return UID36ToUID24(uid)
  if (uid.length === 24 && length === 36) return UID24ToUID36(uid)
  return uid
}

/** Writes the five digits of one 32-bit group, least significant first. */
export function encode85(bytes: ArrayLike<number>, digits: string[], group: number): void {
  let word = 0
  for (let i = 3; i >= 0; i--) word = word * 256 + (bytes[4 * group + i]! & 0xff)
  for (let i = 0; i < 5; i++) {
    digits[5 * group + i] = String.fromCharCode(BASE85_FIRST_CODE + (word % 85))
    word = Math.floor(word / 85)
  }
}

/** Writes the four bytes of one group of five digits. */
export function decode85(digits: ArrayLike<string>, bytes: Uint8Array, group: number): void {
  let word = 0
  for (let i = 4; i >= 0; i--)
    word = word * 85 + (digits[5 * group + i] ?? '(').charCodeAt(0) - BASE85_FIRST_CODE
  for (let i = 0; i < 4; i++) {
    bytes[4 * group + i] = word % 256
    word = Math.floor(word / 256)
  }
}

export function hexFull(value: number, digits: number): string {
  return value.toString(16).padStart(digits, '0')
}

/** Whether the text is a GUID, with or without braces; version and variant are not looked at. */
export function isGuid(text: string): boolean {
  const braced = text.length === 38 && text.startsWith('{') && text.endsWith('}')
  return GUID_PATTERN.test(braced ? text.slice(1, -1) : text)
}

/** Whether two keys are the same. GUIDs are compared without case, all other codes with it. */
export function sameKey(one: unknown, other: unknown): boolean {
  if (isNull(one) || isNull(other)) return isNull(one) && isNull(other)
  const [a, b] = [plainText(one), plainText(other)]
  return a === b || (isGuid(a) && a.toLowerCase() === b.toLowerCase())
}

function dashed(hex: string): string {
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-')
}
