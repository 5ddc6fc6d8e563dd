// All markup comes into the page through this function. Merchants and the back office write parts of it.

import DOMPurify from 'dompurify'
import type { Config } from 'dompurify'
import { plainText } from '../../common/texts'
import { absoluteResources } from './addresses'
import type { Client } from '../client'

/** The library reads the settings again whenever it gets another record, so this one is kept. */
const CONFIG: Config = {
  // Links may open in another window.
  ADD_ATTR: ['target'],
  // Web addresses, addresses that open another app of the phone, and relative ones.
  ALLOWED_URI_REGEXP:
    /^(?:(?:https?|ftp|mailto|tel|sms|callto|geo|itms|itms-apps|market|blob|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
}

/** A tag that does more than change how its text looks. */
const OTHER_TAG = /<(?!\/?(?:b|br|em|i|strong|u)>)/i

/** Removes scripts, event handlers and script addresses from the markup. Inline styles stay. */
export function safeHtml(client: Client, value: unknown): string {
  const html = value === null || value === undefined ? '' : plainText(value)
  // Most texts have no tags or only these, so nothing has to be removed.
  return OTHER_TAG.test(html) ? DOMPurify.sanitize(absoluteResources(client, html), CONFIG) : html
}
