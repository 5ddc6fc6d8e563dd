// What the looks of several screens have in common: see homeLook.ts and shopLook.ts.

import type { FirstLooks } from '../../../common/hostProtocol'
import { htmlEscape } from '../../../common/texts'

export type Platform = keyof FirstLooks

export const iconOn =
  (platform: Platform) =>
  (name: string, words = ''): string =>
    `<ion-icon aria-hidden="true" class="${words}ion-${platform}-${name}"></ion-icon>`

export const barButton = (words: string, content: string): string =>
  `<button type="button" class="disable-hover bar-button bar-button-default bar-button-icon-only ${words}">` +
  `<span class="button-inner">${content}</span></button>`

/** The page loads pictures once it has its scripts, and those of a shop that is opened at once. */
export function background(address: string | undefined): string {
  return address ? ` data-background="${htmlEscape(address)}"` : ''
}
