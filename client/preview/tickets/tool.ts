// The tickets of all testers, those of the screen on show or all of them.

import { currentViewId } from '../../feedback/currentView'
import { makeButton } from '../panel/button'
import type { Tool } from '../panel/panel'
import type { Preview } from '../preview'
import { Author } from './author'
import { TicketForm } from './form'
import { rowOf } from './row'
import { TicketService } from './service'

/**
 * Fills a panel with a form, a filter and the list of tickets, and loads the list again when a
 * ticket is filed, the filter changes, the app reports feedback as enabled, or the screen changes
 * while only its tickets are listed. `open` must come first, since it sets the preview and the
 * service that loading needs. Loading goes through `show`, which puts errors in place of the list,
 * to `load`, which turns the service's answer into rows.
 */
export class Tickets implements Tool {
  readonly title = 'Tickets'
  private readonly list = document.createElement('ul')
  private readonly filter = document.createElement('select')
  /**
   * The rows on show are the offset of the next page: 10 rows ask from 10 on. After one is
   * deleted, the 9 left ask from 9 on, as the later tickets have moved up too.
   */
  private readonly more = makeButton('More', () => this.show(this.list.childElementCount))
  private readonly author = new Author()
  private preview!: Preview
  private service!: TicketService
  /** Counts the lists. One that comes late must not show up in the next one. */
  private current = 0

  open(place: HTMLElement, preview: Preview): void {
    const { list, filter, more, author } = this
    this.preview = preview
    this.service = new TicketService(preview, () => this.show())
    const form = new TicketForm(preview, this.service, author, () => this.show())
    const opened = document.createElement('details')
    const title = document.createElement('summary')
    title.textContent = 'New ticket'
    opened.append(title, form.node)
    for (const [value, name] of [
      ['all', 'All screens'],
      ['view', 'This screen'],
    ])
      filter.append(new Option(name, value))
    filter.setAttribute('aria-label', 'Of which screens')
    filter.addEventListener('change', () => this.show())
    list.className = 'tickets'
    place.append(opened, filter, list, more)
    preview.on('viewChanged', () => {
      if (filter.value === 'view') this.show()
    })
    preview.on('isFeedbackEnabledResponse', ({ enabled, showInPreview }) => {
      // Each message only says what has changed.
      if (typeof showInPreview === 'boolean') place.parentElement!.hidden = !showInPreview
      // From now on the app says when it opens a screen.
      if (preview.frame.client) preview.frame.client.mainFrame.feedbackEnabled = true
      if (enabled) this.show()
    })
  }

  private show(offset = 0): void {
    this.load(offset).catch((error: unknown) => {
      this.more.hidden = true
      // Setting the text removes the rows, so the next list starts from an empty element.
      this.list.textContent = String(error instanceof Error ? error.message : error)
    })
  }

  private async load(offset: number): Promise<void> {
    const { preview, service, author, list, filter, more } = this
    const { client } = preview.frame
    // Raised before the wait. If load 1 is still waiting when load 2 starts, the counter is 2 and
    // the tickets of load 1 are dropped below.
    const current = ++this.current
    const view = filter.value === 'view' && client ? currentViewId(client) : undefined
    const tickets = await service.list(offset, view)
    if (current !== this.current) return
    const rows = tickets.map((ticket) => rowOf(ticket, { preview, service, author }))
    if (offset === 0) list.replaceChildren(...rows)
    else list.append(...rows)
    // A page of fewer than 10 counts as the last. After exactly 10 the button stays, and an empty
    // next page hides it.
    more.hidden = rows.length < 10
  }
}
