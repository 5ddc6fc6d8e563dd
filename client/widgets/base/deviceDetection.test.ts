/*
 * Feeds user agents to detectDevice and compares eight fields of the result, in one fixed order,
 * with the expected list of each case. In the table isMobileAgent decides whether the device
 * counts as mobile, so both functions are checked together. The last test sets that flag itself,
 * because the agent of such an iPad doesn't give it away.
 */
import { expect, test } from 'vitest'
import { detectDevice, isMobileAgent } from './deviceDetection'

const WINDOWS = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko)'
/**
 * Version/4.0 stands before Chrome/114 in the first case, which expects 114. So the version has to
 * be read behind "Chrome/" here, not behind "Version/".
 */
const ANDROID =
  'Mozilla/5.0 (Linux; Android 13; Pixel 7; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0'
const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko)'
const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 16_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko)'

test.each([
  {
    agent: `${ANDROID} Chrome/114.0.5735 Mobile Safari/537.36`,
    expected: ['android', '13', '13', 'smartphone', 'Chrome', '114', 'chrome114', 'Pixel 7'],
  },
  {
    agent: 'Mozilla/5.0 (Linux; Android 12; SM-T500) AppleWebKit/537.36 Chrome/110.0 Safari/537.36',
    expected: ['android', '12', '12', 'tablet', 'Chrome', '110', 'chrome110', 'SM-T500'],
  },
  {
    agent: 'Mozilla/5.0 (Android; Mobile; rv:40.0) Gecko/40.0 Firefox/40.0',
    expected: [
      'android',
      'not available',
      'not available',
      'smartphone',
      'Chrome',
      '40',
      'chrome40',
      'rv:40.0',
    ],
  },
  {
    // A web view of iOS names no browser: its version is the system's, with the blank that stands before it.
    agent: `${IPHONE} Mobile/15E148`,
    expected: ['ios', ' 16.5', '16', 'smartphone', 'Safari', ' 16', 'safari 16', undefined],
  },
  {
    agent: `${IPHONE} Version/16.5 Mobile/15E148 Safari/604.1`,
    expected: ['ios', ' 16.5', '16', 'smartphone', 'Safari', '16', 'safari16', undefined],
  },
  {
    agent: `${MAC} Version/16.5 Safari/605.1.15`,
    expected: ['macos', '10.15.7', '10', 'desktop', 'Safari', '16', 'safari16', undefined],
  },
  {
    agent: `${WINDOWS} Chrome/114.0.0.0 Safari/537.36`,
    expected: ['windows', ' 10.0', '10', 'desktop', 'Chrome', '114', 'chrome114', undefined],
  },
  {
    agent: 'Mozilla/5.0 (Windows NT 6.1; Trident/7.0; rv:11.0) like Gecko',
    expected: ['windows', ' 6.1', '6', 'desktop', 'IE', 11, 'ie11', undefined],
  },
  {
    agent: 'Mozilla/5.0 (X11; Linux x86_64; rv:115.0) Gecko/20100101 Firefox/115.0',
    expected: [
      'linux',
      'not available',
      'not available',
      'desktop',
      'Firefox',
      '115',
      'firefox115',
      undefined,
    ],
  },
])('$agent', ({ agent, expected }) => {
  // The web view of iOS matches no browser, so "Netscape" becomes the detected name there. No
  // version follows that name in the agent, and the system's major version is used instead.
  const device = detectDevice({
    userAgent: agent,
    appName: 'Netscape',
    isMobile: isMobileAgent(agent),
    isPWA: false,
  })
  // The order must match the expected lists. toEqual also tells 11 from '11', and IE is the case
  // that gives a number.
  expect([
    device.operatingSystem,
    device.operatingSystemVersion,
    device.version,
    device.type,
    device.browserName,
    device.browserVersion,
    device.ua,
    device.model,
  ]).toEqual(expected)
})

test('an iPad that passes for a Mac is told by its touch screen', () => {
  // The same agent as in the Mac case of the table, which yields macos. Only isMobile differs.
  const agent = `${MAC} Version/16.5 Safari/605.1.15`
  const device = detectDevice({ userAgent: agent, appName: '', isMobile: true, isPWA: false })
  expect(device).toMatchObject({ operatingSystem: 'ios', ua: 'safari16' })
})
