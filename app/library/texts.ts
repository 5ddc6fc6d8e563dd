// Helpers for texts: capitals, markup, addresses.

import { plainText } from '../../common/texts'
import { getRandomInt } from './numbers'

/** "VIA ROMA" is "Via roma". */
export function capitalizeFirstLetter(strValue: string): string {
  return strValue.charAt(0).toUpperCase() + strValue.slice(1).toLowerCase()
}

/** "VIA ROMA" is "Via Roma". */
export function toCapitalize(str: string): string {
  return str.replace(/\w\S*/g, capitalizeFirstLetter)
}

export function formatHttpUrl(url: string): string {
  return /^https?:\/\//i.test(url) ? url : `http://${url}`
}

/**
 * Makes any value safe to show inside markup, although the name says the opposite. New code uses `htmlEscape`. This one
 * leaves apostrophes, as stored carts have them, and makes "null" of nothing.
 */
export function decodeHTML(html: unknown): string {
  return plainText(html || null)
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
}

/** Takes line breaks away as well. */
export function removeHtmlTags(message: string | null | undefined): string {
  return (message || '').replace(/\r\n|\r|\n/g, '').replace(/<[^>]*>/g, '')
}

/** "U+1F48B" gives the character with this number. `par1`: the first characters, which `newValue` replaces. */
export function encodedEmoji(codeEmoji: string, par1 = 'U+', newValue = '0x'): string {
  return String.fromCodePoint(Number(codeEmoji.replace(par1, newValue)))
}

/** The part after the last "/". */
export function getFilenameFromPath(publicUrl: string): string {
  return publicUrl.slice(publicUrl.lastIndexOf('/') + 1)
}

/** The address of a server that has several names. */
export function getSessNumber(server: string, options: string): string {
  return `http://sess${getRandomInt(100_000, 1_099_998)}.${server}${options}`
}

/** Whether the text is missing or has only blanks. */
export function isBlank(text: string | null | undefined): boolean {
  return !text?.trim()
}

/** Moves a total to the right edge of a receipt. */
export function formatTotaleScontrino(strTotale: string, vPad = 30): string {
  return strTotale.padStart(vPad || 30)
}
