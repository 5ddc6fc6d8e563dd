// Small pictures that screens name by a text: "svg:" and a symbol of the page, "cls:" with class words and perhaps a
// comma and a text, "ion:" and an icon, or the address of a picture.

import { abs, createSvg } from '../../widget'
import type { Client } from '../../widget'
import { create } from './create'
import { setIcon } from './icons'

export function pictureFor(client: Client, text: string): globalThis.Element {
  const [kind, rest] = [text.slice(0, 4), text.slice(4)]
  if (kind === 'svg:') return createSvg('svg', {}, createSvg('use', { href: `#${rest}` }))
  if (kind === 'cls:') {
    const [words, content = ''] = rest.split(',')
    return create('span', words, content)
  }
  if (kind === 'ion:') {
    const icon = create('ion-icon')
    setIcon(client, icon, rest)
    return icon
  }
  return Object.assign(create('img'), { alt: '', src: abs(client, text) })
}
