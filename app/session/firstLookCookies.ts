// Cookies that have a value while the first look of the page would be wrong. See screens/catalogue/homeLook.ts.

/** The app would open with another screen than the first one. */
export const ELSEWHERE = 'vykElsewhere'
/** The user reads the app in another language than strangers. */
export const OTHER_LANGUAGE = 'vykOtherLanguage'
/** The user is a merchant, and merchants have no cart. */
export const MERCHANT = 'vykMerchant'
