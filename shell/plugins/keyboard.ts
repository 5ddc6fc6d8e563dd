// The phone's keyboard, and what it can paste.

import { Clipboard } from '@capacitor/clipboard'
import { registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { inBackground } from '../launcher/background'
import type { Launcher } from '../launcher/launcher'
import type { Adapter } from './adapter'

/** Its package belongs to shell/package.json. */
interface KeyboardPlugin {
  hide(): Promise<void>
  setAccessoryBarVisible(options: { isVisible: boolean }): Promise<void>
  setScroll(options: { isDisabled: boolean }): Promise<void>
  addListener(event: string, listener: (info: { keyboardHeight?: number }) => void): Promise<unknown>
}

const Keyboard = registerPlugin<KeyboardPlugin>('Keyboard')
/** Milliseconds in which an iPhone's keyboard goes from one field to the next. */
const GAP = 50

export function keyboard({ apps, configuration, system }: Launcher): Adapter {
  let hiding: ReturnType<typeof setTimeout> | undefined
  const isThere = system !== 'web'
  /** For the launcher's own pages. Android makes them smaller itself. */
  const makeRoom = (height = 0): void => {
    if (system === 'ios') document.documentElement.style.setProperty('--keyboard-height', `${height}px`)
  }
  return {
    operations: {
      // Where the screen has no keyboard, the field only loses its focus.
      hide: (_parameters, { app }) => (isThere ? Keyboard.hide() : app.frame?.blur()),
      hideViewAccessoryBar: ({ hide }) =>
        system === 'ios' ? Keyboard.setAccessoryBarVisible({ isVisible: hide !== true }) : undefined,
      disableScroll: ({ disable }) =>
        system === 'ios' ? Keyboard.setScroll({ isDisabled: disable === true }) : undefined,
      copy: ({ text }) => Clipboard.write({ string: plainText(text) }),
      paste: async () => (await Clipboard.read()).value,
    },
    async init() {
      if (!isThere) return
      // By itself the plugin hides it. Without it, nobody can go to the next field, or close a keyboard of numbers.
      if (system === 'ios')
        await Keyboard.setAccessoryBarVisible({
          isVisible: !configuration.theme.HideKeyboardFormAccessoryBar,
        })
      await Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => {
        clearTimeout(hiding)
        makeRoom(keyboardHeight)
        apps.report({ keyboard: true, keyboardHeight }, true)
      })
      await Keyboard.addListener('keyboardWillHide', () => {
        clearTimeout(hiding)
        makeRoom(0)
        hiding = setTimeout(() => apps.report({ keyboard: false }, true), system === 'ios' ? GAP : 0)
      })
    },
    stopApp() {
      if (isThere) inBackground(Keyboard.hide())
      if (system === 'ios') inBackground(Keyboard.setScroll({ isDisabled: false }))
    },
  }
}
