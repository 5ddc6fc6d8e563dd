// Draws the page into a picture, as its user sees it. What is nobody else's business stays blank.

import { domToBlob } from 'modern-screenshot'
import { embeddedFonts, PATIENCE } from './fonts'

/** Passwords, also those that are being shown, and the data of cards. */
const SECRET = '[type=password], [autocomplete*=password], [autocomplete^=cc-], [autocomplete=one-time-code]'
const QUALITY = 0.8

/** Without `except`, the form that lies over the page. */
export async function drawScreen(root: HTMLElement, except: Node): Promise<File> {
  const blob = await domToBlob(root, {
    type: 'image/jpeg',
    quality: QUALITY,
    backgroundColor: '#fff',
    timeout: PATIENCE,
    font: { cssText: await embeddedFonts(root.ownerDocument) },
    features: { restoreScrollPosition: true },
    // The fields of the card service stand in frames.
    filter: (node) => node !== except && node.nodeName !== 'IFRAME',
    onCloneEachNode: blank,
  })
  return new File([blob], 'screen.jpg', { type: blob.type })
}

function blank(copy: Node): void {
  // It may belong to another window, which has classes of its own.
  const field = copy as HTMLInputElement
  if (copy.nodeType !== Node.ELEMENT_NODE || !field.matches(SECRET)) return
  field.setAttribute('value', '')
  if ('value' in field) field.value = ''
  field.textContent = ''
}
