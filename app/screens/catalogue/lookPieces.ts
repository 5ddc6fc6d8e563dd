// What the looks of several screens have in common: see homeLook.ts and shopLook.ts.

import type { FirstLooks } from '../../../common/hostProtocol'
import { htmlEscape } from '../../../common/texts'
import { ELSEWHERE, OTHER_LANGUAGE } from '../../session/firstLookCookies'

export type Platform = keyof FirstLooks

/** The first screen has these words. Where the app keeps one of the cookies, the page shows no look. */
export const FIRST_SCREEN = `data-unless="${ELSEWHERE} ${OTHER_LANGUAGE}"`
/** These words change where the app keeps a login. */
const WITH_LOGIN = 'data-cookie="vykUser" data-words="bar-button-default bar-button-primary"'

export const iconOn =
  (platform: Platform) =>
  (name: string, words = ''): string =>
    `<ion-icon aria-hidden="true" class="${words}ion-${platform}-${name}"></ion-icon>`

const barButton = (words: string, content: string): string =>
  `<button type="button" class="disable-hover bar-button bar-button-default bar-button-icon-only ${words}">` +
  `<span class="button-inner">${content}</span></button>`

export const menuButton = (platform: Platform): string =>
  barButton('bar-button-menutoggle', iconOn(platform)('menu')).replace('>', ' aria-label="Menu">')

export const accountButton = (platform: Platform): string =>
  barButton('', iconOn(platform)('vyk-user')).replace('>', ` title="Account" ${WITH_LOGIN}>`)

/** The page loads pictures once it has its scripts, and those of a shop that is opened at once. */
export function background(address: string | undefined): string {
  return address ? ` data-background="${htmlEscape(address)}"` : ''
}
