// Templates for new screens: a list, a form, a login, and empty pages. No menu opens them.

import {
  button,
  buttons,
  checkbox,
  content,
  DataMap,
  footer,
  header,
  image,
  input,
  item,
  label,
  list,
  navBar,
  page,
  screenOf,
  title,
} from '../../../runtime'
import { Main } from '../navigation/main'
import { closeBar, topBar } from './topBar'

/**
 * Makes a new item on each call; without a text its label stays empty.
 */
const row = (text = '') => item({ detail: 'none', children: { label: label({ text }) } })

export class Template extends screenOf('Ionic.Template', {
  page: page({
    children: {
      header: topBar('Title'),
      footer: footer({
        children: {
          fab: button({ icon: 'add', iconPosition: 'only', fab: 'bottom', fabAlignment: 'right' }),
        },
      }),
      content: content({ children: { list: list({ children: { item: row('List item') } }) } }),
    },
  }),
}) {}

/**
 * The title and the label of the row have no text here, so both stay blank until something fills
 * them.
 */
export class ListTemplate extends screenOf('Ionic.ListTemplate', {
  page: page({
    children: {
      header: header({
        children: {
          navbar: navBar({
            noBorderBottom: true,
            menuButton: true,
            children: {
              title: title({}),
              buttons: buttons({ children: { btnAdd: button({ icon: 'add' }) } }),
            },
          }),
        },
      }),
      content: content({ children: { list: list({ children: { item: row() } }) } }),
    },
  }),
}) {
  /** The rows of the list, once its class and template are set. */
  declare dmList: DataMap

  /**
   * `dmList` is undefined before this runs. The part is made with a name only, so its row class
   * and template must be set before it can show documents.
   */
  override onBuild(): void {
    this.dmList = this.addPart(new DataMap(this, { name: 'dmList' }))
  }
}

export class FormTemplate extends screenOf('Ionic.FormTemplate', {
  page: page({
    children: {
      header: header({
        children: {
          navbar: navBar({
            backButton: true,
            children: {
              title: title({ text: 'Title' }),
              buttons: buttons({
                children: { editButton: button({ icon: 'create' }), deleteButton: button({ icon: 'trash' }) },
              }),
            },
          }),
        },
      }),
      content: content({ children: { form: list({}) } }),
    },
  }),
}) {}

/**
 * The same text is the placeholder and the hidden label. The input sits under `field`, the name by
 * which the methods of the login screen reach it.
 */
const field = (placeholder: string, type: 'text' | 'password') =>
  item({
    children: { field: input({ type, label: placeholder, labelPosition: 'hidden', placeholder }) },
  })

/** Somebody whom the phone has remembered. */
interface RememberedUser {
  /** Until then he needs no password. */
  readonly aldate: Date
}

/**
 * A tap on the button goes through `login`, which checks the fields, and a remembered user goes
 * straight to `enter`; both end in `doLogin`. The three hooks are optional and called with `?.`:
 * without `findUser` nobody is remembered, and without `doLogin` entering does nothing.
 */
export class LoginTemplate extends screenOf('Ionic.Login', {
  page: page({
    children: {
      header: header({ children: { navbar: navBar({ children: { title: title({ text: 'Login' }) } }) } }),
      content: content({
        children: {
          logo: image({ className: 'd-block mx-auto' }),
          list: list({
            children: {
              username: field('Username', 'text'),
              password: field('Password', 'password'),
              confirmation: field('Confirm password', 'password'),
              autologin: item({
                children: { check: checkbox({}), label: label({ text: 'Remember me' }) },
              }),
            },
          }),
          loginButton: button({ label: 'LOGIN', block: true, size: 'medium' }),
        },
      }),
    },
  }),
}) {
  /** True while somebody signs up, who must type the password twice. */
  signup = false

  /** Signs in with the typed name and password. */
  doLogin?(username: string, password: string): unknown

  /** Finds the user of the cookie "autologinid". */
  findUser?(id: string): Promise<RememberedUser | undefined>

  /** Fills in what `doLogin` needs for him. */
  takeUser?(user: RememberedUser): unknown

  override async onLoad(): Promise<void> {
    const { list: form, loginButton } = this.page.content
    // Read once, so `signup` has to be set before the screen loads. A later change would still
    // alter the check in `login`, but not whether the field is visible.
    form.confirmation.visible = this.signup
    form.username.field.focus()
    // Set before the first await, so somebody can sign in by hand while `findUser` is still
    // looking.
    loginButton.onClick = () => this.login()
    const { autologinid: id } = this.app.cookies
    // A cookie that is missing, empty or not a text skips the search and leaves `user` undefined,
    // as a missing `findUser` does.
    const user = typeof id === 'string' && id ? await this.findUser?.(id) : undefined
    // Equality counts as expired: at the very moment of `aldate` the password is needed again.
    if (!user || user.aldate <= new Date()) return
    // This has to finish first, because `enter` reads the fields right away.
    await this.takeUser?.(user)
    await this.enter()
  }

  private login(): unknown {
    const { username, password, confirmation } = this.page.content.list
    // Stops at the first empty field, the name before the password. The return leaves the whole
    // method, so `doLogin` isn't reached.
    for (const { field } of [username, password]) if (!field.value) return field.focus()
    // The confirmation counts only during signup; otherwise it is hidden and nobody could correct
    // it.
    if (this.signup && confirmation.field.value !== password.field.value) {
      confirmation.field.errorText = 'Password does not match'
      return confirmation.field.focus()
    }
    return this.enter()
  }

  /**
   * Checks nothing itself, so a remembered user gets here even with empty fields.
   */
  private enter(): unknown {
    const { username, password } = this.page.content.list
    // A field without a value becomes an empty text; `String` alone would make it the word
    // "undefined" or "null".
    return this.doLogin?.(String(username.field.value ?? ''), String(password.field.value ?? ''))
  }
}

export class EmptyPage extends screenOf('EmptyPage', {
  page: page({ children: { header: topBar('Titolo'), content: content() } }),
}) {}

export class ModalCarrelloPieno extends screenOf('ModalCarrelloPieno', {
  page: page({
    children: {
      header: closeBar('Titolo'),
      content: content(),
    },
  }),
}) {
  override onLoad(): void {
    // The button has no action of its own in `closeBar`, so the screen gives it one: it takes the
    // top screen off the stack of `Main`.
    this.page.header.navbar.buttons.btnClose.onClick = () => Main.pop(this.app)
  }
}
