import { openChromium } from './chromium'
import type { EnginePage, Size } from './engine'
import { openFirefox } from './firefox'
import { openWebkit } from './webkit'

export const ENGINES: Readonly<Record<string, (size: Size) => Promise<EnginePage>>> = {
  Chromium: openChromium,
  WebKit: openWebkit,
  Firefox: openFirefox,
}
