// Cookies that have a value while the first look of the page would be wrong. See screens/catalogue/homeLook.ts.

import type { Session } from '../../runtime'

/** The app would open with another screen than the first one. */
export const ELSEWHERE = 'vykElsewhere'
/** The user reads the app in another language than strangers. */
export const OTHER_LANGUAGE = 'vykOtherLanguage'
/** The user is a merchant, and merchants have no cart. */
export const MERCHANT = 'vykMerchant'

/** For the page's next look, which has no cart for merchants. */
export function keepRole(session: Session): void {
  keepForLook(session, MERCHANT, session.esercente ? 'true' : '')
}

/** For the page's next look, which only those see who read the first screen in the town's language. */
export function keepLanguage(session: Session, language: string | null | undefined): void {
  const isTowns = language === session.appAttiva?.IDLinguaDefault
  keepForLook(session, OTHER_LANGUAGE, isTowns ? '' : (language ?? ''))
}

function keepForLook(session: Session, cookie: string, value: string): void {
  if ((session.cookies[cookie] ?? '') !== value) session.setCookie(cookie, value)
}
