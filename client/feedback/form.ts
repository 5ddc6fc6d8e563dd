// The form in which testers tell what they think. It lies over the app, and in a shadow tree, so that neither changes the
// look of the other.

import type { FeedbackAnswer, FeedbackOptions, FiledTicket, FormPart, Styles } from '../../common/feedback'
import { PICTURE_UPLOAD } from '../../common/feedback'
import { htmlEscape, unCamelCase } from '../../common/texts'
import { asRecord, isRecord, parseJson } from '../../common/values'
import { safeHtml } from '../browser/safeHtml'
import { siteStorage } from '../browser/storage'
import type { MainFrame } from '../mainFrame'
import { uploadFiles } from '../widgets/base/upload'
import { currentViewId } from './currentView'
import sheet from './form.scss?inline'
import { drawScreen } from './screenshot'
import { isItalian, textOf } from './texts'
import type { TextName } from './texts'

/** Where the browser keeps the tester's name and address for the next time. */
const AUTHOR = 'feedbackPopupAuthor'

interface Author {
  name?: string
  email?: string
}

export class FeedbackForm {
  private readonly host = document.createElement('div')
  private readonly title: HTMLElement
  private readonly name: HTMLInputElement
  private readonly message: HTMLTextAreaElement
  private readonly picture: HTMLInputElement
  private readonly informed: HTMLInputElement
  private readonly email: HTMLInputElement
  private readonly submit: HTMLButtonElement
  private readonly close: HTMLButtonElement
  private readonly result = document.createElement('p')
  private readonly leaving = new AbortController()
  /** Styles of the closing button once there is a result. */
  private readonly closeStyle: Record<string, string>

  constructor(
    private readonly frame: MainFrame,
    private readonly options: FeedbackOptions,
  ) {
    const known = readAuthor()
    this.title = this.make('h2', 'title')
    this.title.textContent = this.caption('title')
    this.name = this.field('input', 'author', known.name)
    this.message = this.field('textarea', 'description', frame.feedback.draft)
    this.message.rows = 5
    this.picture = this.box('screenshot')
    this.informed = this.box('notification')
    this.email = this.field('input', 'email', known.email)
    this.email.type = 'email'
    this.submit = this.make('button', 'submit')
    this.submit.className = 'submit'
    this.submit.textContent = options.submit === '' ? '' : this.caption('submit')
    this.close = document.createElement('button')
    this.close.type = 'button'
    this.close.textContent = this.caption('cancel')
    this.closeStyle = { ...styleOf(options.close) }
    for (const property of Object.keys(styleOf(options.cancel)))
      this.closeStyle[property] ??= this.close.style.getPropertyValue(property)
    lay(this.close, styleOf(options.cancel))
    this.build()
  }

  /** The outcome of the ticket. */
  showAnswer({ res, err }: FeedbackAnswer): void {
    if (err !== undefined) {
      this.showResult(typeof err === 'string' ? htmlEscape(err) : textOf('failed'))
      return
    }
    this.frame.feedback.draft = ''
    const { code } = isRecord(res) ? (res as Partial<FiledTicket>) : {}
    const number = code === undefined ? '' : `\n${textOf('number')} ${code}.`
    this.showResult(this.caption('successMessage') + number, styleOf(this.options.successMessage))
    this.close.classList.add('sent')
  }

  private build(): void {
    const { host, title, name, message, picture, informed, email, submit, close, result } = this
    const form = document.createElement('form')
    const buttons = document.createElement('footer')
    buttons.append(submit, close)
    result.hidden = true
    result.setAttribute('role', 'status')
    form.append(result, title, name, message, picture.parentElement!, informed.parentElement!, email, buttons)
    const style = document.createElement('style')
    style.textContent = sheet
    host.attachShadow({ mode: 'open' }).append(style, form)
    form.addEventListener('input', () => this.check())
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      this.send().catch(() => this.showResult(textOf('noPicture')))
    })
    close.addEventListener('click', () => this.leave())
    // A filled-in form must not be lost by a tap beside it.
    host.addEventListener('click', (event) => {
      if (event.composedPath()[0] === host && (submit.hidden || submit.disabled)) this.leave()
    })
    // The app must not take the keys as its own.
    for (const type of ['keydown', 'keyup', 'keypress'])
      host.addEventListener(type, (event) => event.stopPropagation())
    this.check()
    this.frame.client.root.append(host)
    this.fit()
    for (const type of ['resize', 'scroll'])
      window.visualViewport?.addEventListener(type, () => this.fit(), { signal: this.leaving.signal })
    const { enabled, ide } = this.frame.feedback.settings
    if (ide && !this.frame.client.isOffline()) this.showResult(textOf('onlineInIde'))
    else if (!enabled) this.showResult(textOf('off'))
  }

  /** The keyboard of a phone must not cover the buttons. */
  private fit(): void {
    const { visualViewport: seen } = window
    if (seen) lay(this.host, { top: `${seen.offsetTop}px`, height: `${seen.height}px` })
  }

  private leave(): void {
    this.host.remove()
    this.leaving.abort()
  }

  private check(): void {
    const { name, message, informed, email, submit } = this
    // The browser would also check what is in a hidden field, and then send nothing without a word.
    email.hidden = email.disabled = !informed.checked
    submit.disabled = !name.value || !message.value || (informed.checked && !email.value)
  }

  private async send(): Promise<void> {
    const { frame, options, name, message, informed, email, picture, host } = this
    frame.feedback.draft = message.value
    writeAuthor({ name: name.value, email: email.value })
    const viewId = options.viewId ?? currentViewId(frame.client)
    const ticket = {
      fromApp: true,
      op: 'addticket',
      authorname: name.value,
      authorlanguage: isItalian() ? 'it' : 'en',
      description: message.value,
      ...(informed.checked && { notificationemails: email.value }),
      sourceObj: JSON.stringify({ viewId }),
    }
    this.showResult(this.caption('sendingMessage'), styleOf(options.sendingMessage))
    let screenshot = {}
    if (picture.checked) {
      const file = await drawScreen(frame.client.root, host)
      const [kept] = parseJson(
        await uploadFiles(frame.client, { msgType: PICTURE_UPLOAD }, [file]),
      ) as object[]
      screenshot = { screenshot: (kept as { _publicUrl?: string })._publicUrl || file.name }
    }
    frame.sendEvents([{ id: 'feedbackCommand', content: { ...ticket, ...screenshot } }])
  }

  /** `markup`: the app's own words or ours. Others must be escaped. */
  private showResult(markup: string, style: Styles = {}): void {
    const { result, close, options } = this
    for (const node of result.parentElement!.children)
      (node as HTMLElement).hidden = node.tagName !== 'FOOTER'
    this.submit.hidden = true
    result.hidden = false
    result.innerHTML = safeHtml(this.frame.client, markup)
    lay(result, style)
    close.textContent = captionOf(options.close) || textOf('close')
    lay(close, this.closeStyle)
  }

  private make<Tag extends 'h2' | 'input' | 'textarea' | 'button'>(
    tag: Tag,
    part: keyof FeedbackOptions,
  ): HTMLElementTagNameMap[Tag] {
    const node = document.createElement(tag)
    lay(node, styleOf(this.options[part]))
    return node
  }

  private field<Tag extends 'input' | 'textarea'>(
    tag: Tag,
    part: 'author' | 'description' | 'email',
    known = '',
  ): HTMLElementTagNameMap[Tag] {
    const field = this.make(tag, part)
    const option = this.options[part]
    const hint = (isRecord(option) && option.placeholder) || textOf(part)
    field.value = captionOf(option) || known
    field.placeholder = hint
    field.setAttribute('aria-label', hint)
    // Some iPhones lose the caret of fields that the widgets of the app care for.
    field.setAttribute('dontholdcaret', 'true')
    return field
  }

  private box(part: 'screenshot' | 'notification'): HTMLInputElement {
    const option = this.options[part]
    const box = document.createElement('input')
    box.type = 'checkbox'
    box.checked = isRecord(option) && option.checked === true
    const label = document.createElement('label')
    label.append(box, this.caption(part))
    return box
  }

  private caption(part: TextName & keyof FeedbackOptions): string {
    return captionOf(this.options[part]) || textOf(part)
  }
}

function captionOf(part: FormPart | undefined): string {
  return (isRecord(part) ? part.caption : part) ?? ''
}

/** Screens write "backgroundColor" or "background-color". */
function styleOf(part: FormPart | undefined): Styles {
  const style = (isRecord(part) && part.style) || {}
  return Object.fromEntries(Object.entries(style).map(([name, value]) => [unCamelCase(name), value]))
}

function lay({ style }: HTMLElement, styles: Styles): void {
  for (const [property, value] of Object.entries(styles)) style.setProperty(property, value)
}

function readAuthor(): Author {
  return asRecord(parseJson(siteStorage()?.getItem(AUTHOR) ?? ''))
}

function writeAuthor(author: Author): void {
  try {
    siteStorage()?.setItem(AUTHOR, JSON.stringify(author))
  } catch {
    // The storage is full. The tester types his name again.
  }
}
