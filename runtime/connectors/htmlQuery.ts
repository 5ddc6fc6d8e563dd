// Gives cloud code a parser for HTML pages: `(await htmlQuery()).parse(page).querySelectorAll('td')`.

import { optionalPackage } from '../errors/optionalPackage'
import type * as Parser from 'node-html-parser'

export async function htmlQuery(): Promise<typeof Parser> {
  return optionalPackage(() => import('node-html-parser'), 'node-html-parser', 'Reading HTML')
}
