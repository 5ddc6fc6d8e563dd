/*
 * Maps each engine's name to its opener; all three take a Screen and resolve with an EnginePage.
 */
import { openChromium } from './chromium'
import type { EnginePage, Screen } from './engine'
import { openFirefox } from './firefox'
import { openWebkit } from './webkit'

export const ENGINES: Readonly<Record<string, (screen: Screen) => Promise<EnginePage>>> = {
  Chromium: openChromium,
  WebKit: openWebkit,
  Firefox: openFirefox,
}
