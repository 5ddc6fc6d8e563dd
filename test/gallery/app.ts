// Shows every mobile widget in all its states. The development build serves it as "client/gallery.html", in four looks
// side by side; a single look of a group is "client/gallery.html?group=Buttons&platform=ios&dark=true".

import type { Application } from '../../server/application'
import { createStylePayload } from '../../server/classes/style/payload'
import { STYLE_MAP, createTheme } from '../../server/device/theme'
import { Session } from '../../server/session/session'
import type { StylePayload } from '../../server/session/sessionStyle'
import { widgetSheets } from '../../server/runtime'
import { groups, openedScreens } from './groups'

class GallerySession extends Session {
  private readonly wanted = new URLSearchParams(location.search)

  override initSession(): void {
    const look = {
      ionPlatform: this.wanted.get('platform') ?? 'md',
      darkMode: this.wanted.get('dark') ?? 'true',
    }
    Object.assign(this.theme, createTheme(), look)
    for (const [name, statements] of STYLE_MAP) this.style.set(name, statements)
  }

  override stylePayload(): StylePayload {
    return createStylePayload()
  }

  override onStart(): void {
    const group =
      groups.find((screen) => screen.designs.at(-1)?.name === this.wanted.get('group')) ?? groups[0]
    const screen = this.createView(group.designs.at(-1)?.name ?? '')
    screen.requirements = { ...screen.requirements, ...widgetSheets }
    screen.show()
  }
}

export function register({ classes }: Application): void {
  classes.register('Session', GallerySession)
  for (const screen of [...groups, ...openedScreens])
    classes.register(screen.designs.at(-1)?.name ?? '', screen)
}
