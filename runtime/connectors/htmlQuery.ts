// Gives cloud code a parser for HTML pages: `(await htmlQuery()).parse(page).querySelectorAll('td')`.

import type * as Parser from 'node-html-parser'

export async function htmlQuery(): Promise<typeof Parser> {
  try {
    return await import('node-html-parser')
  } catch {
    throw new Error('Reading HTML needs the package node-html-parser')
  }
}
