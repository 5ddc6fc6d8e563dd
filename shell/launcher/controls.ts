// What the buttons and fields of the launcher's own pages do.

import { htmlEscape } from '../../common/texts'
import { inBackground } from './background'
import type { LoginData, Refusal } from './account'
import type { Launcher } from './launcher'
import { byId, field } from './pages'
import type { PageName } from './pages'

/** Milliseconds from a successful sign-up or recovery to the next page. */
const NEXT_PAGE = 1000
/**
 * Letters, digits, "_", "-" and single dots may stand before the @, so a plus sign there fails.
 * The last part has two to six letters: one of seven fails.
 */
const MAIL = /^[\w-]+(\.[\w-]+)*@([\w-]+\.)*\w[\w-]{0,66}\.[a-z]{2,6}(\.[a-z]{2})?$/i
/** Useless without a network. */
const NEED_NETWORK = [
  'btn-login',
  'btn-signup',
  'btn-connect',
  'btn-qrcode',
  'btn-recover',
  'icon-connect',
  'icon-refresh',
]

/** A test of a form: the field, the key of the message for it, and whether its text is right. */
type Check = readonly [id: string, message: string, isRight?: (text: string) => boolean]

/**
 * After connect has bound the pages, clicks run the private methods: they let check test the form,
 * ask the account, and then show a refusal at its field or lead to the next page. Whether
 * development is offered is kept here; all else is reached through the launcher.
 */
export class Controls {
  private offersDevelopment = false

  constructor(private readonly launcher: Launcher) {}

  /**
   * To be called once, when the elements are in the document: a second call would add the
   * listeners again, and one click would sign in twice.
   */
  connect(): void {
    const { configuration, pages, account, apps } = this.launcher
    const { theme, eacLogin, eacSignup, eacLogout, developerMode, appFilter } = configuration
    const { style } = document.documentElement
    if (theme.accentColor) style.setProperty('--accent', theme.accentColor)
    if (theme.activeColor) style.setProperty('--active', theme.activeColor)

    // A submitted form would load the page anew, and the launcher would lose its state. The click
    // handlers do the work instead.
    for (const form of document.forms) form.addEventListener('submit', (event) => event.preventDefault())
    this.offer('btn-login', eacLogin)
    this.offer('btn-signup', eacSignup)
    this.offer('btn-qrcode', false)
    this.offerDevelopment(developerMode)
    byId('icon-logout').hidden = !eacLogout
    // Comes after offerDevelopment, whose result primaryButton reads. With developerMode on and no
    // button configured it is btn-connect, even where eacLogin is set.
    byId(this.primaryButton()).classList.add('btn-primary')
    byId('search-field').hidden = !appFilter
    pages.show('main')

    onClick('btn-back', () => pages.goBack())
    onClick('btn-login', () => this.onPage('login', () => this.signIn()))
    onClick('btn-signup', () => this.onPage('signup', () => this.signUp()))
    onClick('btn-connect', () => this.onPage('connect', () => this.launcher.development.open()))
    onClick('btn-recover-open', () => pages.show('getpwd'))
    onClick('btn-recover', () => this.recover())
    onClick('btn-qrcode', () => this.launcher.development.scan())
    onClick('btn-connect-close', () => this.launcher.development.close())
    onClick('icon-connect', () => pages.show('connect'))
    onClick('icon-refresh', () => account.refresh(true))
    // Offline, signing out asks first: it forgets the kept profile, and btn-login is disabled
    // until the network is back.
    onClick('icon-logout', () =>
      this.launcher.isOffline ? pages.openPopup('confirmlogout') : this.signOut(),
    )
    onClick('logout-confirm', () => {
      pages.closePopups()
      this.signOut()
    })
    onClick('termsLink', (event) => {
      event.preventDefault()
      return this.showTerms()
    })
    for (const id of ['terms-close', 'recovery-close', 'signup-close', 'logout-close'])
      onClick(id, () => pages.closePopups())
    byId('search-field').addEventListener('input', () => apps.filter(field('search-field').value))
  }

  /** A profile of the account service can switch this on and off, too. */
  offerDevelopment(isOffered: boolean): void {
    // Later it would write over what somebody types.
    if (isOffered && !this.offersDevelopment) this.launcher.development.fillForm()
    // Set after the comparison above, which needs the old value. takeApps can repeat this call at
    // each refresh: false to true fills the form, true to true leaves it alone.
    this.offersDevelopment = isOffered
    this.offer('btn-connect', isOffered)
    byId('icon-connect').hidden = !isOffered
  }

  /** Must be called when the plugins are loaded. */
  offerScanner(): void {
    this.offer('btn-qrcode', this.launcher.plugins.has('BarcodeScanner'))
  }

  showNetwork(): void {
    const { isOffline, pages, configuration } = this.launcher
    const enable = (id: string, isOn: boolean): void => void byId(id).toggleAttribute('disabled', !isOn)
    for (const id of NEED_NETWORK) enable(id, !isOffline)
    enable('icon-logout', !isOffline || configuration.logoutOffline)
    if (pages.page === 'apps') pages.showApps()
    else pages.show(pages.page)
  }

  /** Trims the fields, and shows the first error. Gives whether there is none. */
  check(checks: readonly Check[]): boolean {
    const { pages } = this.launcher
    pages.clearErrors()
    // All fields are trimmed before the first test, passwords too, so three blanks count as empty.
    // An entry may stand for something without a text, such as lbl-signup-check, hence the "?.".
    for (const [id] of checks) if (field(id)) field(id).value = field(id).value?.trim()
    // The order of the entries decides which message shows. Without a test of its own a field
    // needs just some text: "" fails, "0" passes.
    for (const [id, message, isRight = Boolean] of checks) {
      if (isRight(field(id).value)) continue
      pages.showError(id, this.launcher.text(message))
      return false
    }
    return true
  }

  private primaryButton(): string {
    const { primaryButton, eacLogin, eacSignup } = this.launcher.configuration
    if (primaryButton) return primaryButton
    if (this.offersDevelopment) return 'btn-connect'
    if (eacLogin) return 'btn-login'
    return eacSignup ? 'btn-signup' : 'btn-connect'
  }

  private offer(button: string, isOffered: boolean): void {
    const { pages } = this.launcher
    if (isOffered) pages.missing.delete(button)
    else pages.missing.add(button)
    pages.show(pages.page)
  }

  /** On any other page the button only leads to its own. */
  private onPage(page: PageName, act: () => unknown): unknown {
    // From main, the first click on btn-login opens the login page, and the next one, there, signs
    // in. The result goes back to onClick, which watches promises.
    const { pages } = this.launcher
    return pages.page === page ? act() : pages.show(page)
  }

  private async signIn(): Promise<void> {
    const isRight = this.check([
      ['login-username', 'err_empty_username'],
      ['login-password', 'err_empty_password'],
    ])
    if (!isRight) return
    const username = field('login-username').value
    field('connect-username').value = username
    const password = field('login-password').value
    await this.enter({ username, password, keep: field('login-keep').checked }, true)
  }

  /**
   * Shared by the login form and the login after a sign-up. takeApps has to follow signIn, since
   * it reads the apps from the profile that signIn has set.
   */
  private async enter(data: LoginData, waits: boolean): Promise<void> {
    const { account, pages } = this.launcher
    const refusal = await account.signIn(data, waits)
    if (refusal) return this.refuse(refusal)
    await account.takeApps()
    pages.showApps()
  }

  private async signUp(): Promise<void> {
    const { account, pages, configuration } = this.launcher
    const isRight = this.check([
      ['signup-username', 'err_empty_username'],
      ['signup-email', 'err_empty_email', (text) => MAIL.test(text)],
      ['signup-password', 'err_empty_password'],
      ['lbl-signup-check', 'err_not_accepted', () => field('signup-accept').checked],
    ])
    if (!isRight) return
    const [username, email, password] = ['username', 'email', 'password'].map(
      (name) => field(`signup-${name}`).value,
    ) as [string, string, string]
    field('login-username').value = username
    field('login-password').value = password
    const data = { username, email, password, keep: true }
    const refusal = await account.signUp(data)
    if (refusal) {
      this.refuse(refusal)
      return
    }
    const text = this.launcher.text('signup_confirmation_HTML')
    if (text) {
      const told = text
        .replaceAll('@username', () => htmlEscape(username))
        .replaceAll('@email', () => htmlEscape(email))
      pages.write('signup-confirmation-HTML', told)
      pages.openPopup('signup-confirmation')
    }
    // Signing up sets no profile, so a login has to follow. inBackground catches its failure, as
    // nobody awaits what a timer starts.
    setTimeout(() => {
      pages.show('login')
      if (configuration.loginAfterSignup) inBackground(this.enter(data, false))
    }, NEXT_PAGE)
  }

  private async recover(): Promise<void> {
    const { account, pages } = this.launcher
    if (!this.check([['recover-user', 'err_empty_username_mail']])) return
    const { refusal, message } = await account.recover(field('recover-user').value)
    // A refusal that names a field is shown there, and the user stays. One without a field goes
    // into the popup like a message, and main follows after a second.
    if (refusal?.field) {
      this.refuse(refusal)
      return
    }
    const text = refusal?.text ?? message
    if (text) pages.write('message-recovery-HTML', text)
    pages.openPopup('recovery')
    setTimeout(() => pages.show('main'), NEXT_PAGE)
  }

  private async showTerms(): Promise<void> {
    const { account, pages } = this.launcher
    const terms = await account.terms()
    if (terms) pages.write('terms-text-HTML', terms)
    pages.openPopup('terms')
  }

  private signOut(): void {
    this.launcher.pages.show('main')
    this.launcher.account.signOut()
  }

  private refuse({ field: id, text }: Refusal): void {
    this.launcher.pages.showError(id, text)
  }
}

/**
 * Handlers may be async: their rejected promises would otherwise go unhandled, so inBackground
 * logs them. Other results are ignored.
 */
function onClick(id: string, act: (event: Event) => unknown): void {
  byId(id).addEventListener('click', (event) => {
    const result = act(event)
    if (result instanceof Promise) inBackground(result)
  })
}
