// Prints a file through a hidden frame.

import { asRecord, parseJson } from '../../common/values'

/** What the paper says besides the file. A document that the browser shows by itself, such as a PDF, stays as it is. */
export interface PrintOptions {
  /** Stands at the edge of the paper, where the browser prints one. */
  readonly documentTitle?: string
  /** Stands above the content. */
  readonly header?: string
}

/** Milliseconds that the frame stays, where the browser doesn't report the end of the print dialog. */
const FRAME_LIFE = 60_000

/** A browser saves such files instead of showing them, and the frame never hears of it. */
const SAVED = /^(application\/octet-stream|text\/csv)/

/** Resolves when the print dialog has closed. */
export async function printFile(href: string, options: PrintOptions = {}): Promise<void> {
  const answer = await fetch(href)
  if (!answer.ok) throw new Error(`The server answered ${answer.status}`)
  const content = await answer.blob()
  if (SAVED.test(content.type)) throw new Error(`A browser can't print files of the type ${content.type}`)
  // A page may only print frames of its own origin. This address has it.
  const address = URL.createObjectURL(content)
  const frame = document.createElement('iframe')
  frame.style.cssText = 'position: fixed; width: 0; height: 0; border: 0; visibility: hidden'
  try {
    await load(frame, address)
    addTexts(frame.contentDocument, options)
    await showDialog(frame.contentWindow!)
  } finally {
    frame.remove()
    URL.revokeObjectURL(address)
  }
}

/** `json`: what the app has given in place of a window's name. */
export function readPrintOptions(json = ''): PrintOptions {
  const { documentTitle, header } = asRecord(parseJson(json))
  return {
    ...(typeof documentTitle === 'string' && { documentTitle }),
    ...(typeof header === 'string' && { header }),
  }
}

function addTexts(page: Document | null, { documentTitle, header }: PrintOptions): void {
  const body = page?.querySelector('body:not(:has(> embed))')
  if (!page || !body) return
  if (documentTitle) page.title = documentTitle
  if (!header) return
  const heading = page.createElement('h1')
  heading.textContent = header
  body.prepend(heading)
}

function load(frame: HTMLIFrameElement, address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    frame.onload = () => resolve()
    frame.onerror = () => reject(new Error('The file could not be shown'))
    frame.src = address
    document.body.append(frame)
  })
}

function showDialog(content: Window): Promise<void> {
  return new Promise((resolve) => {
    content.addEventListener('afterprint', () => resolve(), { once: true })
    setTimeout(resolve, FRAME_LIFE)
    content.focus()
    content.print()
  })
}
