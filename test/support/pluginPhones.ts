// Phones whose launcher offers all plugins. That of this app offers only some.

import type { Browser, Frame } from 'playwright-core'
import { afterAll, beforeAll, onTestFinished } from 'vitest'
import { ADAPTERS } from '../../shell/plugins/adapters'
import { launchBrowser } from './browser'
import { serveLauncher, smallAppIn } from './launcherPages'
import type { LauncherPages } from './launcherPages'
import { playPhone } from './playedPhone'
import type { PhonePlugin, PlayedPhone } from './playedPhone'

export interface Opened {
  phone: PlayedPhone
  /** The frame of a small app. */
  app: Frame
}

/** `plugins`: those of the phone. It answers as they do. */
type Open = (plugins: Record<string, PhonePlugin>, system?: 'ios') => Promise<Opened>

export interface PluginPhones {
  /** For one test. */
  open: Open
  /** For several tests. Whoever starts it must close it. */
  start: Open
  pages: () => LauncherPages
}

/** Must be called outside the tests of a file, which share the launcher. */
export function pluginPhones(): PluginPhones {
  let browser: Browser
  let pages: LauncherPages
  beforeAll(async () => {
    const plugins = {
      ...Object.fromEntries([...ADAPTERS.keys()].map((name) => [name, {}])),
      Facebook: { appId: '123', clientToken: 'public' },
      Notification: { androidPush: false },
    }
    ;[browser, pages] = await Promise.all([launchBrowser(), serveLauncher({ plugins })])
  })
  afterAll(async () => {
    await browser.close()
    await pages.close()
  })
  const start: Open = async (plugins, system) => {
    const phone = await playPhone(browser, pages.address, plugins, system)
    return { phone, app: await smallAppIn(phone.page) }
  }
  return {
    start,
    async open(plugins, system) {
      const opened = await start(plugins, system)
      onTestFinished(() => opened.phone.close())
      return opened
    },
    pages: () => pages,
  }
}

/** What a phone answers that has nothing to tell. */
export const nothing = (): undefined => undefined
