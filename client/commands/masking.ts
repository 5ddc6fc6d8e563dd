// Hides personal data: from guests of a shared session in the elements marked for it, and passwords from the log.

import type { ClientCommand, ClientEvent } from '../../common/protocol'
import { plainText } from '../../common/texts'
import type { Client } from '../client'
import type { Element } from '../element/element'

const LONGEST_MASK = 50
const HIDDEN = '********'

/** The part of a value that this client may see. */
export function masked(element: Element, name: string, value: unknown): unknown {
  if (!element.ds || element.client.clientType !== 'guest') return value
  switch (name) {
    case 'value':
    case 'innerText':
      return maskString(value)
    case 'innerHTML':
      return HIDDEN
    case 'src':
      element.domObj.style.filter = 'blur(5px)'
      return value
    default:
      return value
  }
}

/** The same for the text by which a field shows its value. */
export function maskedText(element: Element, text: string): string {
  return plainText(masked(element, 'value', text))
}

/** Replaces the text by asterisks. Blanks and line ends stay. */
export function maskString(value: unknown): string {
  const text = value === null || value === undefined ? '' : plainText(value)
  const mask = text.slice(0, LONGEST_MASK).replace(/[^ \r]/g, '*')
  return text.length > LONGEST_MASK ? `${mask}...` : mask
}

/** What the debug log may show of an event. */
export function loggedContent(client: Client, { obj, id, content }: ClientEvent): unknown {
  const element = elementOf(client, obj)
  const node = id === 'chgProp' ? element?.domObj : undefined
  const isPassword = node?.matches('[type=password]') || node?.querySelector('[type=password]')
  return isPassword || element?.isSecret ? HIDDEN : content
}

/** The part of a command that the debug log may show. */
export function loggedArgument(client: Client, { obj, cnt }: ClientCommand): unknown {
  return elementOf(client, obj)?.isSecret ? HIDDEN : cnt
}

function elementOf({ eleMap }: Client, id: string | undefined): Partial<Element> | undefined {
  return eleMap.get(id ?? '')
}
