// The one way for markup into the page. Texts of merchants and of the back office end up here.

import DOMPurify from 'dompurify'
import type { Config } from 'dompurify'
import { plainText } from '../common/texts'
import { absoluteResources } from './addresses'
import type { Client } from './client'

/** One record for all calls: the sanitiser reads it again only when it is another one. */
const CONFIG: Config = {
  // Links may open in another window.
  ADD_ATTR: ['target'],
  // Web addresses, those that open another app of the phone, and relative ones.
  ALLOWED_URI_REGEXP:
    /^(?:(?:https?|ftp|mailto|tel|sms|callto|geo|itms|itms-apps|market|blob|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
}

/** The markup with its inline styles, without scripts, event handlers and script addresses. */
export function safeHtml(client: Client, value: unknown): string {
  const html = value === null || value === undefined ? '' : plainText(value)
  // Without a tag there is nothing to take out, and most texts have none.
  return html.includes('<') ? DOMPurify.sanitize(absoluteResources(client, html), CONFIG) : html
}
