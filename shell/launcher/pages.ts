// The launcher's own pages: one is shown at a time. An app that starts by itself covers them all.

import type { Launcher } from './launcher'
import { showMarkup } from './markup'

export type PageName = 'main' | 'login' | 'getpwd' | 'signup' | 'connect' | 'connection' | 'apps'
export type PopupName = 'terms' | 'recovery' | 'signup-confirmation' | 'confirmlogout'

interface Page {
  form?: string
  /** The errors of the form. */
  errors?: string
  /** Whose containers the page shows, unless the launcher doesn't offer them. */
  buttons?: readonly string[]
  selected?: string
}

const PAGES: Readonly<Record<PageName, Page>> = {
  main: { buttons: ['btn-login', 'btn-signup', 'btn-connect'] },
  login: {
    form: 'form-login',
    errors: 'form-login-errors',
    buttons: ['btn-login'],
    selected: 'btn-login',
  },
  getpwd: { form: 'form-recoverpassword', errors: 'form-getpwd-errors', buttons: ['btn-recover'] },
  signup: {
    form: 'form-signup',
    errors: 'form-signup-errors',
    buttons: ['btn-signup'],
    selected: 'btn-signup',
  },
  connect: {
    form: 'form-connect',
    errors: 'form-connect-errors',
    buttons: ['btn-connect', 'btn-qrcode'],
    selected: 'btn-connect',
  },
  connection: { buttons: ['btn-connect-close'] },
  apps: {},
}
const ALL = Object.values(PAGES)
/** Milliseconds in which a popup and the wait screen appear or go. */
const POPUP_IN = 100
const POPUP_OUT = 600
const WAIT_OUT = 1000

export class Pages {
  page: PageName = 'main'
  /** Buttons that this launcher doesn't offer. */
  readonly missing = new Set<string>()
  /** Ends the last popup's coming or going. */
  private popupTimer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly launcher: Launcher) {}

  /** Puts the configured texts into the page. */
  translate(): void {
    document.title = this.launcher.text('title')
    for (const element of document.querySelectorAll<HTMLElement>('body [id]')) {
      const text = this.launcher.text(element.id)
      if (text) this.write(element.id, text)
    }
  }

  /** Ends the time in which nobody sees the launcher's own pages. */
  open(): void {
    byId('wrapper').classList.remove('hidden')
  }

  show(name: PageName): void {
    this.page = name
    const { form, buttons = [], selected } = PAGES[name]
    for (const page of ALL) {
      for (const button of page.buttons ?? [])
        byId(`${button}-cont`).hidden = !buttons.includes(button) || this.missing.has(button)
      if (page.selected) byId(page.selected).classList.toggle('btn-selected', page.selected === selected)
      if (page.form) byId(page.form).classList.toggle('visible', page.form === form)
    }
    const main = byId('container-main')
    main.classList.toggle('form-mode', form !== undefined)
    main.classList.toggle('closed-mode', name === 'apps')
    byId('splash-title-main').hidden = name === 'connection'
    byId('splash-title-connect').hidden = name !== 'connection'
    byId('offline-bar').classList.toggle('visible', this.launcher.isOffline && name !== 'apps')
    this.clearErrors()
  }

  hasForm(): boolean {
    return PAGES[this.page].form !== undefined
  }

  goBack(): void {
    if (this.launcher.account.profile) this.showApps()
    else this.show('main')
  }

  showApps(): void {
    this.show('apps')
    this.launcher.apps.show()
  }

  /** Shows the list of apps, or says that there are none. */
  showList(hasApps: boolean): void {
    byId('apps-message').classList.toggle('hidden', hasApps)
    for (const id of ['apps-search', 'apps-list']) byId(id).classList.toggle('hidden', !hasApps)
  }

  /** Shows an error in the form of the present page. `field`: what the user has to change. */
  showError(field: string, text: string): void {
    const { errors } = PAGES[this.page]
    if (errors) {
      byId(errors).textContent = text
      byId(errors).classList.add('visible')
    }
    document.getElementById(field)?.classList.add('error')
  }

  clearErrors(): void {
    for (const { errors } of ALL) if (errors) byId(errors).classList.remove('visible')
    for (const field of document.querySelectorAll('.error')) field.classList.remove('error')
  }

  openPopup(name: PopupName): void {
    const screen = byId('popup-screen')
    screen.style.display = 'flex'
    for (const popup of screen.querySelectorAll<HTMLElement>('.popup'))
      popup.hidden = popup.id !== `popup-${name}`
    clearTimeout(this.popupTimer)
    this.popupTimer = setTimeout(() => screen.classList.add('visible'), POPUP_IN)
  }

  closePopups(): void {
    const screen = byId('popup-screen')
    screen.classList.remove('visible')
    clearTimeout(this.popupTimer)
    this.popupTimer = setTimeout(() => (screen.style.display = ''), POPUP_OUT)
  }

  /** `message`: the key of a text. */
  showWait(message = ''): void {
    this.write('loading-message', this.launcher.text(message))
    byId('loading-screen').classList.add('visible', 'onscreen')
  }

  hideWait(): void {
    const { classList } = byId('loading-screen')
    classList.remove('visible')
    // Meanwhile the next wait may have begun.
    setTimeout(() => classList.toggle('onscreen', classList.contains('visible')), WAIT_OUT)
  }

  waitForPreview(): void {
    this.write('wait-msg', this.launcher.text('wait_msg'))
  }

  /** The launcher's pages step back while an app lies over them. */
  showBehind(isBehind: boolean): void {
    const { classList } = byId('wrapper')
    const isApple = this.launcher.system === 'ios'
    classList.toggle('effect-scaleDown', isBehind && isApple)
    classList.toggle('effect-fadeOut', isBehind && !isApple)
  }

  /** Elements whose ids end in "HTML" show markup. */
  write(id: string, text: string): void {
    if (id.endsWith('HTML') || id === 'loading-message') showMarkup(byId(id), text)
    else byId(id).textContent = text
  }
}

export function byId(id: string): HTMLElement {
  return document.getElementById(id)!
}

export function field(id: string): HTMLInputElement {
  return byId(id) as HTMLInputElement
}
