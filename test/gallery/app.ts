// Shows every mobile widget in all its states. In the development build it is "client/gallery.html", with four looks
// side by side. "client/gallery.html?group=Buttons&platform=ios&dark=true" shows one group in one look, with
// "icons=5" in the newer icons.

import type { Application } from '../../runtime'
import { describeApplication } from '../../app/describeApplication'
import { MobileSession } from '../../app/session/mobileSession'
import { groups, openedScreens } from './groups'

/** Milliseconds in which a screen opens what belongs to it, such as a dialog. */
const OPENING = 200
const PHONE = ['smartphone', 'vertical'] as const

declare global {
  interface Window {
    /** Shows the group in place of the present one, which takes a tenth of the time of a new start. */
    showGroup: (name: string) => Promise<void>
  }
}

class GallerySession extends MobileSession {
  override initSession(): void {
    super.initSession()
    const wanted = new URLSearchParams(location.search)
    this.theme['ionPlatform'] = wanted.get('platform') ?? 'md'
    this.theme['ionIcons'] = wanted.get('icons') ?? '4'
    this.theme['darkMode'] = wanted.get('dark') ?? 'true'
  }

  override onStart(): void {
    this.device.setViewport(...PHONE)
    const wanted = new URLSearchParams(location.search).get('group')
    this.getDefaultInstance(names.find((name) => name === wanted) ?? names[0]!)
    window.showGroup = (name) => this.showGroup(name)
  }

  private async showGroup(name: string): Promise<void> {
    this.sendCommands([{ id: 'closePopup' }])
    await this.popup({ type: 'loading', dismiss: true })
    // These are closed by their users alone.
    for (const node of document.querySelectorAll<HTMLElement>('.toast-button, ion-picker-cmp > ion-backdrop'))
      node.click()
    await Promise.all(this.views.toReversed().map((view) => view.close()))
    while (document.querySelector('ion-page, ion-backdrop, .toast-wrapper')) await this.sleep(10)
    delete document.documentElement.dataset.errors
    this.device.setViewport(...PHONE)
    this.getDefaultInstance(name)
    await this.sleep(OPENING)
  }
}

const names = groups.map((screen) => screen.designs.at(-1)!.name)

export function register(application: Application): void {
  const { classes } = application
  describeApplication(application)
  noteErrors()
  parent.postMessage({ groups: names }, location.origin)
  classes.register('Session', GallerySession)
  for (const screen of [...groups, ...openedScreens]) classes.register(screen.designs.at(-1)!.name, screen)
}

/** For the test of all looks. */
function noteErrors(): void {
  const note = (error: unknown): void => {
    const { dataset } = document.documentElement
    dataset.errors = JSON.stringify([...(JSON.parse(dataset.errors ?? '[]') as string[]), String(error)])
  }
  const { error: print } = console
  console.error = (...parts) => {
    const text = parts.map(String).join(' ')
    // The application side writes its log here, too: its lines begin with their time.
    if (!/^\d{4}-/.test(text)) note(text)
    print(...parts)
  }
  addEventListener('error', ({ message }) => note(message))
  addEventListener('unhandledrejection', ({ reason }) => note(reason))
}
