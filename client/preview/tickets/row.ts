// A ticket in the list: what it says, its picture, the marked element, votes and comments.

import { activityTypes } from '../../../common/feedback'
import { isElement } from '../../viewEditor/nodes'
import { makeButton } from '../panel/button'
import type { Preview } from '../preview'
import type { Author } from './author'
import type { Activity, ListedTicket, TicketService } from './service'

/**
 * Builds the list item for one ticket from plain DOM nodes and wires its controls to the ticket
 * service. The ticket is only read: the vote button keeps its own count and the comment section
 * its own list, and both change only once the service's promise has resolved. A failed request
 * goes to the preview's toasts and leaves the row as it was, so the user can try again.
 * Descriptions, names and messages are set as text, so markup in them shows literally.
 */
interface Neighbours {
  readonly preview: Preview
  readonly service: TicketService
  readonly author: Author
}

const MARKED_FOR = 3000

export function rowOf(ticket: ListedTicket, neighbours: Neighbours): HTMLElement {
  const row = document.createElement('li')
  const head = document.createElement('b')
  head.textContent = `${ticket.code}. ${ticket.authorname}`
  const text = document.createElement('p')
  text.textContent = ticket.description
  const about = document.createElement('small')
  const { viewName, viewId } = ticket.sourceobject
  about.textContent = [
    new Date(ticket.creationdate).toLocaleString(),
    viewId ?? viewName ?? '',
    ticket.buildname,
  ].join(' · ')
  const actions = document.createElement('div')
  actions.className = 'controls'
  actions.append(
    ...viewers(ticket, neighbours),
    voteButton(ticket, neighbours),
    removeButton(ticket, neighbours, row),
  )
  row.append(head, text, about, actions, comments(ticket, neighbours))
  return row
}

function viewers({ screenshot, sourceobject, trace }: ListedTicket, { preview }: Neighbours): HTMLElement[] {
  const found: HTMLElement[] = []
  if (screenshot) found.push(linkTo(screenshot, 'Screenshot'))
  const { markerObjId, markerObjName } = sourceobject
  if (markerObjId) {
    const show = makeButton(`Show ${markerObjName || 'what is meant'}`, () => mark(preview, markerObjId))
    found.push(show)
  }
  // URLSearchParams escapes the value, so a character such as "&" in it can't start another
  // parameter.
  if (trace) found.push(linkTo(`/dev/trace?${new URLSearchParams({ session: trace })}`, 'What had happened'))
  return found
}

/** The element may stand on another screen. Then nothing is shown. */
function mark({ frame }: Preview, id: string): void {
  // Looked up at the click and not when the row is built, because the app may have changed screens
  // since. While no client is there, the lookup gives undefined.
  const element = frame.client?.eleMap.get(id)
  if (!isElement(element)) return
  element.domObj.scrollIntoView({ block: 'center' })
  const [seen, gone] = ['4px solid #d3212c', '4px solid transparent']
  // The three keyframes are spread evenly over MARKED_FOR: the outline stays red for the first
  // 1500 ms and fades to transparent in the other 1500. The animation leaves no style behind on
  // the app's element.
  element.domObj.animate([{ outline: seen }, { outline: seen }, { outline: gone }], MARKED_FOR)
}

function voteButton(ticket: ListedTicket, { service, author, preview }: Neighbours): HTMLButtonElement {
  // The user's own vote, or undefined if there is none. The found object itself is kept, because
  // taking the vote back sends it again and its text must match.
  let own = ticket.activities.findLast(
    ({ ActivityType, AuthorID }) => ActivityType === activityTypes.vote && AuthorID === author.id,
  )
  let { votes } = ticket
  const show = (): void => {
    vote.textContent = `▲ ${votes}`
    vote.setAttribute('aria-pressed', String(own !== undefined))
  }
  const vote = makeButton('', async () => {
    // Stays disabled until the answer is there. A second click would otherwise still see the old
    // `own` and send the same request twice.
    vote.disabled = true
    const former = own
    const activity = former ?? author.vote()
    try {
      await service.update(ticket.id, former ? 'removevote' : 'addvote', activity)
      // With 4 votes and none of one's own, a click sends "addvote", keeps that activity and shows
      // 5. The next click sends the same activity with "removevote" and shows 4 again. If `update`
      // rejects, neither value changes.
      own = former ? undefined : activity
      votes += former ? -1 : 1
      show()
    } catch (error) {
      preview.toasts.notifyError(String(error))
    } finally {
      vote.disabled = false
    }
  })
  vote.title = 'Vote'
  // Writes the first label, as the button was made with an empty one. It has to run after `vote`
  // is assigned, since `show` uses it.
  show()
  return vote
}

function removeButton(
  { id, code }: ListedTicket,
  { service, preview }: Neighbours,
  row: Element,
): HTMLElement {
  return makeButton('Delete', () => {
    if (!confirm(`Delete ticket ${code} and its picture?`)) return
    // The row goes only after the service has confirmed. The list isn't loaded again, so the other
    // rows keep their state.
    service.remove(id).then(
      () => row.remove(),
      (error: unknown) => preview.toasts.notifyError(String(error)),
    )
  })
}

function comments(ticket: ListedTicket, { service, author, preview }: Neighbours): HTMLElement {
  const section = document.createElement('details')
  const count = document.createElement('summary')
  const list = document.createElement('div')
  const add = ({ AuthorName, Message }: Activity): void => {
    const line = document.createElement('p')
    const name = document.createElement('b')
    name.textContent = `${AuthorName} `
    line.append(name, Message ?? '')
    list.append(line)
    // Counted from the lines in the list, so the number is right both for the first filling and
    // for comments added later.
    count.textContent = list.childElementCount === 1 ? '1 comment' : `${list.childElementCount} comments`
  }
  count.textContent = '0 comments'
  // Activities without a text, such as plain votes, are left out of the list and of the count.
  for (const activity of ticket.activities) if (activity.Message) add(activity)
  const field = document.createElement('textarea')
  field.placeholder = 'Write a comment and press ENTER'
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return
    // Keeps the line break out of the field, since ENTER sends.
    event.preventDefault()
    const comment = author.comment(field.value.trim())
    if (!comment.Message) return
    service.update(ticket.id, 'addcomment', comment).then(
      () => {
        // The line is added from the object that was sent, without asking for the ticket again.
        // The field is emptied only here, so a text that failed to arrive can be sent once more.
        add(comment)
        field.value = ''
        return undefined
      },
      (error: unknown) => preview.toasts.notifyError(String(error)),
    )
  })
  section.append(count, list, field)
  return section
}

function linkTo(address: string, name: string): HTMLElement {
  const link = document.createElement('a')
  Object.assign(link, { href: address, target: '_blank', textContent: name })
  return link
}
