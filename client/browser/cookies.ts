// The page's own cookies.

const LONG_AGO = 'Thu, 01 Jan 1970 00:00:01 GMT'

/** The cookie's value as it stands there, or the empty text. */
export function getCookie(name: string): string {
  const cookies = document.cookie.split(';').map((cookie) => cookie.trimStart())
  return cookies.find((cookie) => cookie.startsWith(`${name}=`))?.slice(name.length + 1) ?? ''
}

export function deleteCookie(name: string, path?: string): void {
  document.cookie = `${name}=;expires=${LONG_AGO}${path === undefined ? '' : `;path=/${path}`}`
}
