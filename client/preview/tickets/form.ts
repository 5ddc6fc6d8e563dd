// A new ticket of whoever sits at this page, with a picture of the app or a mark on one of its elements.

import { PICTURE_UPLOAD } from '../../../common/feedback'
import type { TicketSource } from '../../../common/feedback'
import { currentViewId } from '../../feedback/currentView'
import { drawScreen } from '../../feedback/screenshot'
import { elementOf, namedNode } from '../../viewEditor/nodes'
import { uploadFiles } from '../../widgets/base/upload'
import { makeButton } from '../panel/button'
import type { Preview } from '../preview'
import type { Author } from './author'
import type { TicketService } from './service'

/**
 * Builds a form for a ticket and files it through the service, together with the author's details,
 * an optional screenshot and an optional mark on an element. Marking takes one click away from the
 * app and keeps the element's ids until a ticket is filed. Sending needs a running app, a name and
 * a text; only after the service has accepted the ticket are text, screenshot choice and mark
 * cleared and onFiled called.
 */
export class TicketForm {
  readonly node = document.createElement('form')
  private readonly name = field('input', 'Your name')
  private readonly message = field('textarea', 'What did you see?')
  private readonly email = field('input', 'Email, for news of this ticket')
  private readonly picture = document.createElement('input')
  private readonly marker = makeButton('', () => this.pick())
  private marked: TicketSource | undefined

  constructor(
    private readonly preview: Preview,
    private readonly service: TicketService,
    private readonly author: Author,
    private readonly onFiled: () => void,
  ) {
    const { node, name, message, email, picture, marker } = this
    name.value = author.name
    email.value = author.email
    // Taken over at each keystroke, so votes and comments made with this author carry the name
    // before any ticket is sent. The email follows only on sending, and that is also when both are
    // stored.
    name.addEventListener('input', () => (author.name = name.value))
    picture.type = 'checkbox'
    const label = document.createElement('label')
    label.append(picture, ' Attach a screenshot')
    const send = document.createElement('button')
    send.textContent = 'Send'
    node.append(name, message, email, label, marker, send)
    node.addEventListener('submit', (event) => {
      // Otherwise the browser would submit the form itself and load a page. The button is off
      // until the sending has ended, well or badly, so that a second press files no second ticket.
      event.preventDefault()
      send.disabled = true
      this.send()
        .catch((error: unknown) => preview.toasts.notifyError(String(error)))
        .finally(() => (send.disabled = false))
    })
    this.showMarked()
  }

  /** The text stays until the ticket is kept. */
  private async send(): Promise<void> {
    const { preview, service, author, name, message, email, picture } = this
    const { client } = preview.frame
    if (!client || !name.value || !message.value) throw new Error('A ticket needs a name and a text')
    author.email = email.value
    author.keep()
    // A function, so that the screen is drawn and uploaded only if the box is checked. That
    // happens while the ticket is put together, so a failed upload files nothing.
    const uploaded = async (): Promise<string> =>
      uploadFiles(client, { msgType: PICTURE_UPLOAD }, [
        await drawScreen(client.root, client.root.ownerDocument.head),
      ])
    // An empty email or an unchecked box spreads to nothing, which leaves the key out altogether.
    // A language such as "en-US" is cut to "en". Without a mark the source is just the view shown
    // now.
    await service.file({
      authorId: author.id,
      authorname: name.value,
      authorlanguage: navigator.language.slice(0, 2),
      description: message.value,
      ...(email.value && { notificationemails: email.value }),
      sourceObj: JSON.stringify(this.marked ?? { viewId: currentViewId(client) }),
      ...(picture.checked && { screenshot: await uploaded() }),
    })
    message.value = ''
    picture.checked = false
    this.marked = undefined
    this.showMarked()
    this.onFiled()
  }

  /** The next click on the app marks what is there, and does nothing else. */
  private pick(): void {
    const { client } = this.preview.frame
    if (!client) return
    this.marker.textContent = 'Click on it in the app…'
    const page = client.root.ownerDocument
    const take = (event: Event): void => {
      event.preventDefault()
      event.stopImmediatePropagation()
      const element = elementOf(client, namedNode(event.target))
      // A click where no element is found also takes an earlier mark away.
      this.marked = element && {
        viewId: element.view.id,
        markerObjId: element.id,
        markerObjName: element.name,
      }
      this.showMarked()
    }
    // Capturing on the window comes before the listeners on the page's nodes, so the app doesn't
    // react to this click. It removes itself after one click, and the app works as usual again.
    page.defaultView!.addEventListener('click', take, { capture: true, once: true })
  }

  private showMarked(): void {
    this.marker.textContent = this.marked
      ? `Marked: ${this.marked.markerObjName}`
      : 'Mark something in the app'
  }
}

function field<Tag extends 'input' | 'textarea'>(tag: Tag, hint: string): HTMLElementTagNameMap[Tag] {
  const made = document.createElement(tag)
  made.placeholder = hint
  made.setAttribute('aria-label', hint)
  return made
}
