// An app's box in the launcher's list of apps. A tap starts the app, and a swipe to the left shows the button that deletes it.

import { inBackground } from '../launcher/background'
import { showMarkup } from '../launcher/markup'
import type { LauncherApp } from './app'

/** Pixels. */
const SWIPE_LENGTH = 60

/**
 * Made together in `build` and dropped together in `update`, so either all of them exist or none.
 */
interface Parts {
  box: HTMLElement
  content: HTMLElement
  icon: HTMLImageElement
  header: HTMLElement
  version: HTMLElement
  title: HTMLElement
  status: HTMLElement
}

export class AppBox {
  private parts: Parts | undefined
  /**
   * The `screenX` of the last press. `swipe` clears it, so until the next press neither a move nor
   * a click has an effect.
   */
  private pressedAt: number | undefined
  private isSwiped = false

  constructor(private readonly app: LauncherApp) {}

  /** Shows the app as it is now. An app that isn't visible has no box. */
  update(): void {
    const { config, error, frame, isLoaded } = this.app
    if (!config.visible) {
      this.parts?.box.remove()
      this.parts = undefined
      return
    }
    // Built once and then reused. After the app has been invisible, a new box with new listeners
    // is made.
    this.parts ??= this.build()
    const { box, content, icon, header, version, title, status } = this.parts
    const state = this.state()
    // An app without an order gets '', which clears the inline style, while an order of 0 is kept
    // as "0".
    box.style.order = String(config.order ?? '')
    box.classList.toggle('appbox-loading', frame !== undefined && !isLoaded)
    // This only changes the look. Whether a tap starts the app is decided in `activate`, from
    // `error` and `canStart`.
    content.classList.toggle('appbox-disabled', state !== '')
    icon.hidden = !config.icon
    if (config.icon) icon.src = config.icon
    version.toggleAttribute('beta', config.beta === true)
    status.textContent = state
    status.hidden = !state
    status.classList.toggle('status-error', error !== '')
    showMarkup(header, config.header)
    showMarkup(version, config.version)
    showMarkup(title, config.title)
  }

  /** Hides the box while somebody looks for other names. */
  filter(isFound: boolean): void {
    // `update` leaves this flag of the box alone, so a filtered box stays hidden when its app
    // changes.
    if (this.parts) this.parts.box.hidden = !isFound
  }

  /**
   * The first reason that applies wins, and '' means there is nothing to report. An error comes
   * before all else, and an online app is never reported as not installed, only as offline.
   */
  private state(): string {
    const { config, error, launcher } = this.app
    if (error) return launcher.text('status_error') + error
    if (config.online) return launcher.isOffline ? launcher.text('status_offline') : ''
    return config.installed ? '' : launcher.text('status_install')
  }

  private build(): Parts {
    const box = element('div', 'appbox')
    box.id = `apps-${this.app.name}`
    const content = element('div', 'appbox-content')
    const icon = element('img', 'appbox-icon')
    const main = element('div', 'appbox-main')
    const [header, version] = [element('div', 'appbox-data'), element('div', 'appbox-version')]
    const [title, status] = [element('h1'), element('h3')]
    const actions = element('div', 'appbox-actions')
    const remove = element('button', 'btn btn-appbox icon-delete')
    remove.setAttribute('aria-label', 'delete')
    main.append(header, version, title, status)
    content.append(icon, main)
    actions.append(remove)
    box.append(content, actions)
    document.getElementById('apps-list')?.append(box)

    // These listen on the content and not on the whole box, so a tap on the delete button, which
    // lies beside it, doesn't reach `activate`.
    content.addEventListener('click', () => this.activate())
    content.addEventListener('pointerdown', ({ screenX }) => (this.pressedAt = screenX))
    content.addEventListener('pointermove', ({ screenX }) => this.move(screenX))
    remove.addEventListener('click', () => this.app.launcher.apps.delete(this.app.name))
    return { box, content, icon, header, version, title, status }
  }

  private move(x: number): void {
    // Pressed at 300, a move to 240 is 60 pixels and not enough, but 239 swipes. Moves to the
    // right give negative lengths and never do.
    if (this.pressedAt === undefined || this.pressedAt - x <= SWIPE_LENGTH) return
    if (this.app.config.removable) this.swipe(true)
  }

  private swipe(isSwiped: boolean): void {
    this.isSwiped = isSwiped
    // The click that follows the swipe finds no press in `activate` and is ignored. The next tap
    // brings its own press and closes the swiped box instead of starting the app.
    this.pressedAt = undefined
    this.parts?.box.classList.toggle('swiped', isSwiped)
  }

  /** The tap that ends a swipe does nothing. */
  private activate(): void {
    if (this.pressedAt === undefined) return
    if (this.isSwiped) this.swipe(false)
    else if (!this.app.error && this.app.canStart) inBackground(this.app.start())
  }
}

/**
 * The tag's name determines the type of the result, so `build` gets an image element for 'img'
 * without a cast.
 */
function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  classes = '',
): HTMLElementTagNameMap[Name] {
  const made = document.createElement(name)
  made.className = classes
  return made
}
