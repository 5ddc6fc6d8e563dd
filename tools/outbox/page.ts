// The page with the messages, as their recipients would see them.

import { htmlDecode, htmlEscape } from '../../common/texts'
import { recipientsOf } from './messages'
import type { KeptMessage, MailMessage, PushMessage, Recipient, SmsMessage } from './messages'

/**
 * Only the shapes, drawn for a view box of 24 by 24. The keys are the kinds of messages, as in
 * NAMES.
 */
const ICONS = {
  mail: '<rect x="3" y="5" width="18" height="14" rx="2.5"/><path d="m4 7.5 8 6 8-6"/>',
  sms: '<path d="M4 18.5 5 15a8 7.2 0 1 1 3.4 3z"/><path d="M8.5 11.5h.01M12 11.5h.01M15.5 11.5h.01"/>',
  push: '<path d="M6 16.5V11a6 6 0 0 1 12 0v5.5l1.5 1.5h-15z"/><path d="M10 21h4"/>',
}
const NAMES = { mail: 'Mail', sms: 'SMS', push: 'Push message' }

interface Choice {
  /** Only messages to this address. Null: all messages. */
  recipient: string | null
  /** The message that is shown. Null: the newest one. */
  id: number | null
}

/**
 * Expects the messages newest first, as the outbox keeps them, and keeps that order. All links are
 * plain addresses with the choice in the query, so the page needs no state between two requests.
 */
export function outboxPage(messages: readonly KeptMessage[], { recipient, id }: Choice): string {
  const listed = recipient
    ? messages.filter((message) => recipientsOf(message).some(({ address }) => address === recipient))
    : messages
  // An id may belong to a dropped message or to one for somebody else. Then the newest one in the
  // list is shown. The layout is still 'reading' in that case, since it depends on whether an id
  // was asked for.
  const chosen = listed.find((message) => message.id === id) ?? listed[0]
  // A narrow screen only has room for the list or for a message.
  const layout = chosen ? (id === null ? 'list' : 'reading') : 'nothing'
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Outbox</title>
<link rel="icon" href="data:,">
<link rel="stylesheet" href="/outbox/outbox.css">
<script type="module" src="/outbox/refresh.js"></script>
</head>
<body class="${layout}">
<header><h1>Outbox</h1><p>Messages that would have left. Nobody outside this machine has got them.</p></header>
<nav>${recipientChoice(messages, recipient)}<ol>${listed.map((message) => listEntry(message, recipient, message === chosen)).join('')}</ol></nav>
<main>${chosen ? reading(chosen, recipient) : '<p class="empty">Nothing yet. What the app sends appears here.</p>'}</main>
</body>
</html>`
}

/**
 * Counts over all messages, not just the listed ones, so the numbers stay the same whoever is
 * chosen. An address that occurs in both To and Cc of a mail counts twice.
 */
function recipientChoice(messages: readonly KeptMessage[], chosen: string | null): string {
  const counts = new Map<string, number>()
  for (const { address } of messages.flatMap(recipientsOf))
    counts.set(address, (counts.get(address) ?? 0) + 1)
  // A Map keeps the order of insertion, so the recipients of the newest message come first.
  const choices = [...counts].map(
    ([address, count]) =>
      `<a href="${link(address)}"${current(address === chosen)}>${htmlEscape(address)} <small>${count}</small></a>`,
  )
  if (choices.length === 0) return ''
  return `<div class="recipients"><a href="${link(null)}"${current(chosen === null)}>Everybody</a>${choices.join('')}</div>`
}

/**
 * The link keeps the chosen recipient, so that opening a message doesn't widen the list again.
 */
function listEntry(message: KeptMessage, recipient: string | null, isChosen: boolean): string {
  const { title, line } = summary(message)
  return `<li><a href="${link(recipient, message.id)}"${current(isChosen)}>
<svg viewBox="0 0 24 24" role="img" aria-label="${NAMES[message.kind]}">${ICONS[message.kind]}</svg>
<b>${recipientsOf(message).map(nameOf).join(', ')}</b><time>${clock(message.time)}</time>
<span>${htmlEscape(title)}</span><small>${htmlEscape(line)}</small></a></li>`
}

/**
 * Gives raw text. The caller has to escape it.
 */
function summary(message: KeptMessage): { title: string; line: string } {
  switch (message.kind) {
    case 'mail':
      // The HTML is only used when the mail has no text at all. An empty text stays an empty line.
      return { title: message.subject, line: message.text ?? plain(message.html ?? '') }
    case 'sms':
      // 'Nuovo ordine\n#7' gives the title 'Nuovo ordine' and the line '#7'. With a single line of
      // text, the second part is empty.
      return { title: message.text.split('\n')[0]!, line: message.text.split('\n').slice(1).join(' ').trim() }
    case 'push':
      return { title: message.title, line: message.text }
  }
}

function reading(message: KeptMessage, recipient: string | null): string {
  // Without an id, the address leads to the layout 'list', which is how a narrow screen gets from
  // a message back to the list.
  const back = `<a class="back" href="${link(recipient)}">All messages</a>`
  switch (message.kind) {
    case 'mail':
      return back + mailView(message)
    case 'sms':
      return back + smsView(message)
    case 'push':
      return back + pushView(message)
  }
}

function mailView(mail: MailMessage & KeptMessage): string {
  const people = (label: string, recipients: Recipient[]): string =>
    recipients.length > 0 ? `<dt>${label}</dt><dd>${recipients.map(fullName).join(', ')}</dd>` : ''
  // Attachments with a content id are left out, because the mail can show them in its body. Sizes
  // are rounded up: 1 byte gives 1 kB, 1025 bytes give 2 kB.
  const files = mail.attachments
    .filter(({ contentId }) => !contentId)
    .map(({ name, content }) => `${htmlEscape(name)} <small>${Math.ceil(content.length / 1024)} kB</small>`)
  // The body of the mail isn't put into this page. The frame loads it from an address of its own,
  // where it gets its own policy.
  return `<article class="mail"><h2>${htmlEscape(mail.subject)}</h2>
<dl>${people('From', [mail.from])}${people('To', mail.to)}${people('Cc', mail.cc)}${people('Bcc', mail.bcc)}
<dt>Sent</dt><dd>${moment(mail.time)}${mail.sendAt ? `, to be delivered ${moment(mail.sendAt)}` : ''}</dd>
${files.length > 0 ? `<dt>Files</dt><dd>${files.join(', ')}</dd>` : ''}</dl>
<iframe title="${htmlEscape(mail.subject)}" src="/outbox/mail/${mail.id}" sandbox="allow-popups allow-popups-to-escape-sandbox"></iframe></article>`
}

function smsView(sms: SmsMessage & KeptMessage): string {
  return `<article class="phone"><h2>${fullName(sms.from)}</h2><p class="to">to ${sms.to.map(fullName).join(', ')}, ${moment(sms.time)}</p>
<p class="bubble">${htmlEscape(sms.text)}</p></article>`
}

function pushView(push: PushMessage & KeptMessage): string {
  // Only a missing payload is left out. Null becomes the text 'null' and is shown.
  const payload = push.payload === undefined ? '' : JSON.stringify(push.payload, null, 2)
  return `<article class="phone"><p class="to">${push.to.map(fullName).join(', ')}, ${moment(push.time)}</p>
<div class="notification"><svg viewBox="0 0 24 24">${ICONS.push}</svg><b>${htmlEscape(push.title)}</b><p>${htmlEscape(push.text)}</p></div>
${payload ? `<details><summary>What the app gets when it is opened</summary><pre>${htmlEscape(payload)}</pre></details>` : ''}</article>`
}

/** The page of a mail. It can load pictures from anywhere, and its links open in a new tab. Its scripts never run. */
export function mailDocument({ html, text, attachments }: MailMessage): string {
  const begin = '<!doctype html><meta charset="utf-8"><base target="_blank">'
  // Only a missing body counts here; an empty one is still treated as HTML.
  if (html === undefined)
    return `${begin}<pre style="white-space:pre-wrap;font:15px/1.5 sans-serif">${htmlEscape(text)}</pre>`
  // Attachments without a content id all land under the key undefined, which no cid in the text
  // can ask for. If two have the same id, the last one wins.
  const pictures = new Map(attachments.map((file) => [file.contentId, file]))
  return (
    begin +
    html.replaceAll(/(["'(])cid:([^"')]+)/g, (whole, quote: string, id: string) => {
      // With a file for logo.png of type image/png, "cid:logo.png becomes "data:image/png;base64,…
      // and the closing quote stays, as it isn't part of the match. A cid without a file is left
      // as it was.
      const file = pictures.get(id)
      return file ? `${quote}data:${file.type};base64,${Buffer.from(file.content).toString('base64')}` : whole
    })
  )
}

/**
 * The query encodes the plus sign of phone numbers, which would otherwise be read as a space.
 * Escaping comes last, because the result goes into an attribute: '+39' and 7 give
 * /outbox?to=%2B39&amp;id=7.
 */
function link(recipient: string | null, id?: number): string {
  const query = new URLSearchParams()
  if (recipient) query.set('to', recipient)
  if (id !== undefined) query.set('id', String(id))
  return htmlEscape(`/outbox${query.size > 0 ? `?${query.toString()}` : ''}`)
}

/**
 * Begins with a space, because it directly follows the previous attribute.
 */
function current(isCurrent: boolean): string {
  return isCurrent ? ' aria-current="true"' : ''
}

/**
 * An empty name counts as missing, too.
 */
function nameOf({ name, address }: Recipient): string {
  return htmlEscape(name || address)
}

function fullName({ name, address }: Recipient): string {
  return name ? `${htmlEscape(name)} <small>${htmlEscape(address)}</small>` : htmlEscape(address)
}

function plain(html: string): string {
  // The first alternative takes whole elements with their content. It must stand before the one
  // for single tags, or the text of styles and scripts would remain. The space in their place
  // keeps words apart: 'a<br>b' becomes 'a b'.
  const words = html.replaceAll(/<(style|script|title)[\s\S]*?<\/\1>|<[^>]*>|&nbsp;/gi, ' ')
  // Decoding follows the removal of tags, so that an escaped &lt;b&gt; survives as text. Spaces
  // are joined before the cut, so the 200 characters aren't spent on indentation.
  return htmlDecode(words, { named: true }).replaceAll(/\s+/g, ' ').trim().slice(0, 200)
}

/**
 * Hours and minutes in the time zone of this process, not of the browser.
 */
function clock(time: Date): string {
  return time.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })
}

function moment(time: Date): string {
  return time.toLocaleString('en-GB', { dateStyle: 'long', timeStyle: 'short' })
}
