// Addresses of files, in style values, and of posts to the application. Relative addresses only become absolute for an
// app that is shown inside another one's page.

import type { Client } from '../client'
import { getCookie } from './cookies'
import { keptId } from './storage'

type Home = Pick<Client, 'resourceHome' | 'resourceOrigin'>

/** Style properties whose values contain addresses. `src` is the source of a font. */
const ADDRESS_STYLES: ReadonlySet<string> = new Set([
  'background-image',
  'backgroundImage',
  'background',
  'border-image',
  'borderImage',
  'mask-image',
  'maskImage',
  '-webkit-mask-image',
  'webkitMaskImage',
  'list-style-image',
  'listStyleImage',
  'src',
])

/** Addresses that another app of the phone opens. */
export const APP_SCHEMES = ['tel:', 'mailto:', 'sms:', 'geo:', 'itms:', 'itms-apps:', 'market:'] as const

const RESOURCES = '/resources/'

/** The address of a file as the page must ask for it. */
export function abs(home: Home, url: string): string {
  if (!url || !isRelative(home, url) || APP_SCHEMES.some((scheme) => url.startsWith(scheme))) return url
  return absUrl(home, url)
}

/** A style value with the addresses of its url(...) parts as the page must ask for them. */
export function absStyle(home: Home, style: string): string {
  if (home.resourceHome === undefined) return style
  return style.replace(/url\([^)]*\)/g, (reference) =>
    isRelative(home, reference) ? absUrl(home, reference) : reference,
  )
}

/** Markup with the quoted addresses of resource files as the page must ask for them. */
export function absoluteResources(home: Home, html: string): string {
  if (home.resourceHome === undefined) return html
  return html.replace(
    /(["'])([^"']*\/resources\/[^"']*)(?=["'])/g,
    (_match, quote: string, url: string) => quote + abs(home, url),
  )
}

/** Whether this style property's value must go through `absStyle`. */
export function requireAbs(home: Home, property: string): boolean {
  return home.resourceHome !== undefined && ADDRESS_STYLES.has(property)
}

/** Makes an address absolute, whether bare or inside url(...). */
export function absUrl(home: Home, url: string): string {
  const wrapped = /^url\((.*).$/s.exec(url)?.[1]
  const bare = wrapped === undefined ? url : wrapped.replace(/^['"]|['"]$/g, '').replace(/^file:\/\//, '')
  const absolute = absoluteAddress(home, bare)
  return wrapped === undefined ? absolute : `url('${absolute}')`
}

/** Where to post something for the application, for example an upload: "msgType" says what it is. */
export function getRESTQueryString(
  client: Client,
  parameters: Readonly<Record<string, string>>,
  ownSession = true,
): string {
  const sid = encodeURIComponent(client.mainFrame.sid ?? keptId('sid'))
  const appid = getQueryVariable(client, 'appid') || getCookie('appid')
  const [app] = /^\/[^/]+/.exec(location.pathname) ?? ['']
  const base = appid
    ? `/${sid}/${encodeURIComponent(appid).replaceAll('%2F', '-')}/run?mode=rest`
    : `${app}/?mode=rest${ownSession ? `&sid=${sid}` : ''}`
  const query = Object.entries(parameters).map(
    ([name, value]) => `&${encodeURIComponent(name)}=${encodeURIComponent(value)}`,
  )
  return location.origin + base + query.join('')
}

/** A parameter of the page's query; the first of that name counts. */
export function getQueryVariable(client: Pick<Client, 'resourceQuery'>, name: string): string | undefined {
  const pairs = client.resourceQuery.split('&').map((pair) => pair.split('='))
  const value = pairs.find(([key = '']) => decode(key) === name)?.[1]
  return value === undefined ? undefined : decode(value)
}

/** True for an address that would run a script in the page. */
export function isScriptAddress(url: string): boolean {
  // Browsers skip blanks and control characters in front of the scheme, and line breaks and tabs inside it.
  // oxlint-disable-next-line no-control-regex
  return /^(?:javascript|vbscript):/i.test(url.replace(/[\u0000-\u0020]/g, ''))
}

/** The address when it leads to a web page, else the empty text. */
export function webAddress(url: string): string {
  return /^https?:\/\//i.test(url) ? url : ''
}

function isRelative({ resourceHome }: Home, url: string): boolean {
  return (
    resourceHome !== undefined &&
    (!url.includes('://') || url.startsWith('url(file:///')) &&
    !url.includes('data:')
  )
}

function absoluteAddress({ resourceHome = '', resourceOrigin }: Home, url: string): string {
  const resources = url.indexOf(RESOURCES)
  // "/resources/…", "./resources/…" and "../resources/…" stand beside the renderer's page, and so do plain names.
  if (resources <= 2) return resourceHome + url
  // An absolute path inside the phone's app container.
  if (url.startsWith('/var/containers/')) return `${resourceHome}..${url.slice(resources)}`
  return resourceOrigin + url
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // The text has a percent sign that begins no encoded character.
    return text
  }
}
