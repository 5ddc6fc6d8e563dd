// The document that every page is. "PAGE" in it stands for the name of the page's script and style
// sheet, and "LANGUAGE" for that of its texts.

import { readFile } from 'node:fs/promises'

const TEMPLATE = 'client/page/page.html'

/** `script`: what the page runs before everything else. */
export async function pageTemplate(language: string, script = ''): Promise<string> {
  const page = (await readFile(TEMPLATE, 'utf8')).replace('LANGUAGE', language)
  return script ? page.replace('<title>', () => `<script>${script}</script>\n    <title>`) : page
}
