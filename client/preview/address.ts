// What the address of the development page asks for.

const PAGE = 'client/preview.html'

/** The last parameter of that name, in whatever case it is written. Empty when there is none. */
export function getURLParam(name: string): string {
  const values = [...location.search.matchAll(/[?&]([^=&]*)(?:=([^&]*))?/g)]
  const value = values.findLast(([, key = '']) => key.toLowerCase() === name.toLowerCase())?.[2] ?? ''
  try {
    return decodeURI(value)
  } catch {
    // The value has a percent sign that begins no encoded character.
    return value
  }
}

/** Where the app is: where "appUrl" says, if that is a running app of this server, or else at the root of the page. */
export function appAddress(): string {
  const wanted = getURLParam('appUrl')
  const address = isOwnApp(wanted) ? wanted : location.pathname.replace(PAGE, '')
  return address + (address.includes('?') ? location.search.replace('?', '&') : location.search)
}

/** "/session/app/run". Browsers also read "/\" as the beginning of another server's address. */
function isOwnApp(address: string): boolean {
  return (
    /^\/[^/]+\/[^/]+\/run[^/]*$/.test(address) && new URL(address, location.href).origin === location.origin
  )
}
