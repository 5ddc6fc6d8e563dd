// Prints pages. The phone's window for printing can keep them as PDF files, too, but gives no file to an app.

import { CapacitorHttp, registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import type { AdapterOf } from './adapter'

interface PrinterPlugin {
  printHtml(options: { html: string; name?: string }): Promise<void>
}

/** Its package belongs to shell/package.json. */
const Printer = registerPlugin<PrinterPlugin>('Printer', { web: () => ({ printHtml: printInBrowser }) })
/** Milliseconds. */
const PRINTING = 60_000

export const pdf = (): AdapterOf<'pdf'> => ({
  operations: {
    fromData: ({ html, options }) => print(plainText(html), options),
    async fromURL({ url, options }) {
      const answer = await CapacitorHttp.get({ url: plainText(url), responseType: 'text' })
      if (answer.status >= 400) throw new Error(`The server answered ${answer.status}`)
      await print(complete(plainText(answer.data), answer.url || plainText(url)), options)
    },
  },
})

async function print(html: string, options: unknown): Promise<void> {
  const { filename, type } = asRecord(options)
  if (type === 'base64') throw new Error('The phone gives no content of a PDF file')
  await Printer.printHtml({ html, ...(filename !== undefined && { name: plainText(filename) }) })
}

/** The page names its pictures and styles from where it was; printed, it is elsewhere. */
function complete(html: string, address: string): string {
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const name of ['src', 'href'])
    for (const node of page.querySelectorAll(`[${name}]`)) {
      const place = node.getAttribute(name)!
      if (URL.canParse(place, address)) node.setAttribute(name, new URL(place, address).href)
    }
  return page.documentElement.outerHTML
}

/** The page's own scripts don't run: they would have the rights of the launcher. */
async function printInBrowser({ html }: { html: string }): Promise<void> {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals')
  frame.style.display = 'none'
  frame.srcdoc = html
  const isLoaded = new Promise((resolve) => frame.addEventListener('load', resolve))
  document.body.append(frame)
  await isLoaded
  frame.contentWindow!.print()
  // Some browsers still read it while they print.
  setTimeout(() => frame.remove(), PRINTING)
}
