// Changes the look whenever the theme comes or changes.

import type { Client } from '../../widget'
import { platformOf } from '../kit/platform'
import { setThemeColours } from '../kit/themeColours'

const FOLLOWED = ['loadStyle', 'updateTheme']

export function followTheme(client: Client): void {
  const { commands } = client.mainFrame
  for (const name of FOLLOWED) {
    // The command set under this name so far is kept and called inside the new one. A command set
    // later under the same name would end the following.
    const run = commands.get(name)
    commands.set(name, (frame, content) => {
      // Goes first, because applyTheme reads the theme from the main frame and not from `content`.
      run?.(frame, content)
      applyTheme(client)
    })
  }
}

function applyTheme(client: Client): void {
  const { root, mainFrame } = client
  const { theme } = mainFrame
  if (!theme) return
  const platform = platformOf(client)
  root.classList.toggle('platform-ios', platform === 'ios')
  root.classList.toggle('platform-android', platform === 'md')
  setThemeColours(document.documentElement, theme, root.classList.contains('dark-mode'))
}
