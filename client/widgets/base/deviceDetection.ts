// Recognises the device, its operating system and the browser by the browser's user agent.

export interface BrowserTraits {
  userAgent: string
  /** What the browser calls itself. Used for agents that no test recognises. */
  appName: string
  /**
   * Chooses the list of systems to test and whether the agent is corrected. The caller decides it,
   * so it may be true for an agent that isMobileAgent rejects.
   */
  isMobile: boolean
  /** The app runs as a home-screen web app. */
  isPWA: boolean
}

export interface DetectedDevice {
  /** The agent. It is corrected on iPads and in web views of iOS, which pretend to be a desktop Mac. */
  userAgent: string
  /**
   * A name from the lists below. If no test matches, it is the text between the first "(" and the
   * next ";", such as "X11", or an empty string.
   */
  operatingSystem: string
  /**
   * May start with a blank, as in " 10.0" from "Windows NT 10.0;". The field `version` is trimmed,
   * this one isn't.
   */
  operatingSystemVersion: string
  /** The system's major version. */
  version: string
  type: 'desktop' | 'smartphone' | 'tablet'
  browserName: string
  /**
   * A number for IE, otherwise the text before the first dot, or "not available".
   */
  browserVersion: string | number
  /** The browser as style conditions name it: "chrome114". */
  ua: string
  /**
   * Set only on Android when the reported browser is Chrome. It is empty when the agent's bracket
   * holds fewer than three items.
   */
  model: string | undefined
}

/**
 * Contains no dot, so cutting a version at its first dot leaves it whole. detectDevice also
 * compares with it to keep it out of `ua`.
 */
const UNKNOWN = 'not available'
/**
 * "Android" is needed beside "Mobile": the agent of an Android tablet may lack the latter.
 */
const MOBILE_AGENTS = ['Mobile', 'IEMobile', 'Opera Mobi', 'Opera Tablet', 'Tablet', 'Android']

type Tests = readonly (readonly [tokens: readonly string[], name: string])[]

const MOBILE_SYSTEMS: Tests = [
  [['Android'], 'android'],
  [['Windows'], 'windows'],
  [['like Mac OS X'], 'ios'],
  [['BlackBerry', 'BB10', 'RIM'], 'blackberry'],
]
/**
 * Kept apart from the mobile list because Android agents contain "Linux" too.
 */
const DESKTOP_SYSTEMS: Tests = [
  [['Linux'], 'linux'],
  [['Windows'], 'windows'],
  [['Macintosh'], 'macos'],
]
/**
 * The order matters. Agents of Chrome also contain "Safari", and those of Opera also "Chrome", so
 * the more specific name must be tested first.
 */
const BROWSERS: Tests = [
  [['OPR', 'OPiOS', 'Opera'], 'Opera'],
  [['Chrome', 'CriOS'], 'Chrome'],
  [['Safari'], 'Safari'],
  [['Firefox'], 'Firefox'],
  [['Trident'], 'IE'],
]

export function isMobileAgent(userAgent: string): boolean {
  return MOBILE_AGENTS.some((token) => userAgent.includes(token))
}

export function detectDevice({ userAgent, appName, isMobile, isPWA }: BrowserTraits): DetectedDevice {
  // Turns the agent of an iPad that poses as a Mac into one that the test for ios matches. Agents
  // of iPhones lack "Intel" and stay as they are.
  const agent = isMobile ? userAgent.replace('Intel Mac OS X', 'like Mac OS X') : userAgent
  const operatingSystem =
    firstMatch(agent, isMobile ? MOBILE_SYSTEMS : DESKTOP_SYSTEMS) ?? between(agent, '(', ';') ?? ''
  const operatingSystemVersion = systemVersion(agent, operatingSystem, isMobile, isPWA) ?? UNKNOWN
  // Kept apart from browserName because the version must be looked up under the name that the
  // agent really contains. Firefox 40 on Android is reported as Chrome, but its 40 is found behind
  // "Firefox".
  const detectedName = firstMatch(agent, BROWSERS) ?? appName
  const browserName = embeddedBrowser(operatingSystem, isMobile, isPWA) ?? detectedName
  // An embedded browser without a version of its own takes the system's major version: " 16.5"
  // gives " 16", blank included, and so the `ua` "safari 16".
  const browserVersion =
    versionOfBrowser(agent, detectedName, operatingSystem, isMobile) ??
    (browserName === embeddedBrowser(operatingSystem, isMobile, isPWA)
      ? upTo(operatingSystemVersion, '.')
      : UNKNOWN)
  return {
    userAgent: agent,
    operatingSystem,
    operatingSystemVersion,
    version: upTo(operatingSystemVersion, '.').trim(),
    type: isMobile ? mobileType(userAgent) : 'desktop',
    browserName,
    browserVersion,
    ua: browserName.toLowerCase() + (browserVersion === UNKNOWN ? '' : String(browserVersion)),
    model: operatingSystem === 'android' && browserName === 'Chrome' ? androidModel(agent) : undefined,
  }
}

function systemVersion(agent: string, system: string, isMobile: boolean, isPWA: boolean): string | undefined {
  if (!isMobile) {
    if (system === 'windows') return between(agent, 'Windows ', ';')?.replace('NT', '')
    if (system !== 'macos') return undefined
    // The version may end at ")" or at ";", so both are cut off: "10_15_7) Apple…" becomes
    // "10.15.7".
    const rest = after(agent, 'Mac OS X ')
    return rest && upTo(upTo(rest, ')'), ';').replaceAll('_', '.')
  }
  if (system === 'android') return agent.includes('Android;') ? undefined : between(agent, 'Android ', ';')
  if (system === 'windows') return between(agent, 'Windows ', ';')?.replace('Phone', '').replace('NT', '')
  // A home-screen app takes the whole text behind "Version/" up to the next blank. Without one the
  // result is empty, not undefined, so it isn't reported as "not available".
  if (system === 'ios' && isPWA) return /Version\/(\S*)/.exec(agent)?.[1] ?? ''
  // "CPU iPhone OS 16_5 like Mac OS X" shrinks to " 16.5". The corrected agent of an iPad has no
  // "CPU ", which gives undefined.
  if (system === 'ios')
    return after(upTo(agent, ' like Mac OS X'), 'CPU ')
      ?.replace('iPhone', '')
      .replace('OS ', '')
      .replaceAll('_', '.')
  // "BB10" gives "10". Otherwise "RIM Tablet OS 2.1.0;" gives " 2.1.0".
  if (system === 'blackberry')
    return (
      after(agent, 'BB')?.slice(0, 2) ?? between(agent, 'RIM ', ';')?.replace('Tablet', '').replace('OS ', '')
    )
  return undefined
}

/** On phones, many names stand for the system's own browser. */
function embeddedBrowser(system: string, isMobile: boolean, isPWA: boolean): string | undefined {
  if (isMobile && system === 'ios') return 'Safari'
  // In a home-screen app on Android the detected name stands.
  return isMobile && system === 'android' && !isPWA ? 'Chrome' : undefined
}

function versionOfBrowser(
  agent: string,
  name: string,
  system: string,
  isMobile: boolean,
): string | number | undefined {
  // Version 11 only gives the version of its engine, Trident 7.
  if (name === 'IE') return Number.parseInt(between(agent, 'Trident/', '.') ?? '', 10) + 4
  const token = versionToken(agent, name, system, isMobile)
  const version = token && between(agent, token, '.')
  // Without a token the version follows the name itself: "Firefox/115.0" gives "/115", and slice
  // drops the slash. An empty version counts as found and doesn't lead here.
  return version ?? between(agent, name, '.')?.slice(1)
}

/**
 * Names the text that the version stands behind, or undefined when it directly follows the
 * browser's name. Safari needs it because the number behind "Safari/" isn't its version: the
 * iPhone agent with Version/16.5 ends in Safari/604.1.
 */
function versionToken(agent: string, name: string, system: string, isMobile: boolean): string | undefined {
  if (name === 'Safari') return 'Version/'
  if (name === 'Chrome' && isMobile) return system === 'android' ? 'Chrome/' : 'CriOS/'
  if (name !== 'Opera') return undefined
  if (!isMobile) return 'OPR/'
  if (system === 'ios') return 'OPiOS/'
  return system === 'android' && agent.includes('OPR') ? 'OPR/' : 'Version/'
}

function mobileType(userAgent: string): 'smartphone' | 'tablet' {
  const agent = userAgent.toLowerCase()
  // An Android agent without "mobile" means a tablet, such as "Android 12; SM-T500". The agent is
  // in lower case by now, so the tokens must be too.
  const isTablet = agent.includes('ipad') || (/android|crosswalk/.test(agent) && !agent.includes('mobile'))
  return isTablet ? 'tablet' : 'smartphone'
}

/** The third item of "(Linux; Android 13; Pixel 7)". */
function androidModel(agent: string): string {
  // "Linux; Android 13; Pixel 7; wv" splits into four items, of which the third, trimmed, is
  // "Pixel 7".
  return (between(agent, '(', ')')?.split(';')[2] ?? '').trim()
}

function firstMatch(agent: string, tests: Tests): string | undefined {
  // The order of the list decides, not the place of the tokens in the agent. Upper and lower case
  // count.
  return tests.find(([tokens]) => tokens.some((token) => agent.includes(token)))?.[1]
}

function after(text: string, token: string): string | undefined {
  const at = text.indexOf(token)
  return at < 0 ? undefined : text.slice(at + token.length)
}

/**
 * Returns undefined when the token is missing, but an empty string when only the end is. Callers
 * that go on with ?? therefore try their next source only in the first case.
 */
function between(text: string, token: string, end: string): string | undefined {
  const rest = after(text, token)
  if (rest === undefined) return undefined
  return rest.includes(end) ? upTo(rest, end) : ''
}

/** The part before `end`, or the whole text when it doesn't contain that. */
function upTo(text: string, end: string): string {
  const at = text.indexOf(end)
  return at < 0 ? text : text.slice(0, at)
}
