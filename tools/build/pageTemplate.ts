// The documents that the pages are. The build writes the words of the app in the place of those in capitals.

import { readFile } from 'node:fs/promises'
import { htmlEscape } from '../../common/texts'
import type { ServedApp } from '../servedApp'

/**
 * What every page is. "PAGE" in it stands for the name of the page's script and style sheet. `script`: what the page runs before
 * everything else.
 */
export async function pageTemplate({ language, name }: ServedApp, script = ''): Promise<string> {
  const page = await filled('client/page/page.html', { LANGUAGE: language, NAME: name })
  return script ? page.replace('<title>', () => `<script>${script}</script>\n    <title>`) : page
}

/** What a proxy can show while the server is renewed. */
export function updatingPage({ language, renewal: { title, text } }: ServedApp): Promise<string> {
  return filled('client/page/updating.html', { LANGUAGE: language, TITLE: title, TEXT: text })
}

async function filled(file: string, words: Readonly<Record<string, string>>): Promise<string> {
  const names = new RegExp(String.raw`\b(${Object.keys(words).join('|')})\b`, 'g')
  return (await readFile(file, 'utf8')).replace(names, (name) => htmlEscape(words[name]!))
}
