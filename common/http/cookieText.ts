// Texts as cookies. Browsers end a cookie at ";", and a request's headers hold no letters beyond ASCII, so these travel as in
// addresses. All else stays as it is, for the programs that read the same cookies.

export function toCookie(text: string): string {
  // Half an emoji, where an app has cut its text, can't travel.
  const whole = text.replace(/\p{Surrogate}/gu, '\uFFFD')
  return whole.replace(/[^ -:<-~]+|%(?=[\da-f]{2})/gi, encodeURIComponent)
}

export function fromCookie(cookie: string): string {
  try {
    return cookie.replace(/(?:%[\da-f]{2})+/gi, decodeURIComponent)
  } catch {
    // Somebody else has written it.
    return cookie
  }
}
