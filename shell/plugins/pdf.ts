// Makes PDF files from pages. No plugin of phones does that, so the launcher draws the page and keeps the pictures.

import { CapacitorHttp } from '@capacitor/core'
import { bufferToBase64 } from '../../common/buffers'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import type { AdapterOf } from './adapter'
import { pdfOf } from './picturePages'
import type { PicturePage } from './picturePages'

/** In points. */
const SIZES: ReadonlyMap<string, readonly [width: number, height: number]> = new Map([
  ['A3', [842, 1191]],
  ['A4', [595, 842]],
  ['A5', [420, 595]],
  ['A6', [298, 420]],
  ['LETTER', [612, 792]],
])
const USUAL = 'A4'
/** Pixels of the page in a point, and of the picture in one of these, so that small letters stay sharp. */
const PIXELS = 96 / 72
const SCALE = 2
const QUALITY = 0.9

/** Both answer with the file's content in base64. */
export const pdf = (): AdapterOf<'pdf'> => ({
  operations: {
    fromData: ({ html, options }) => fileOf(plainText(html), options),
    async fromURL({ url, options }) {
      const answer = await CapacitorHttp.get({ url: plainText(url), responseType: 'text' })
      if (answer.status >= 400) throw new Error(`The server answered ${answer.status}`)
      return fileOf(complete(plainText(answer.data), answer.url || plainText(url)), options)
    },
  },
})

async function fileOf(html: string, options: unknown): Promise<string> {
  const { documentSize, orientation } = asRecord(options)
  const size = SIZES.get(plainText(documentSize ?? USUAL).toUpperCase()) ?? SIZES.get(USUAL)!
  const [width, height] = orientation === 'landscape' ? ([size[1], size[0]] as const) : size
  const pages = await draw(html, Math.round(width * PIXELS), height / width)
  return bufferToBase64(await pdfOf(pages, width, height).arrayBuffer())
}

/** The page's own scripts don't run: they would have the rights of the launcher. `form`: how many times as high as wide a page is. */
async function draw(html: string, width: number, form: number): Promise<PicturePage[]> {
  const { domToCanvas } = await import('modern-screenshot')
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.style.cssText = `position: fixed; left: -10000px; width: ${width}px; height: 10px; border: 0`
  frame.srcdoc = html
  const isLoaded = new Promise((resolve) => frame.addEventListener('load', resolve))
  document.body.append(frame)
  try {
    await isLoaded
    const page = frame.contentDocument!.body
    const drawn = await domToCanvas(page, {
      width,
      height: page.scrollHeight,
      scale: SCALE,
      backgroundColor: '#fff',
      fetchFn: picture,
    })
    // It is gone with the frame.
    return await cut(drawn, Math.floor(drawn.width * form))
  } finally {
    frame.remove()
  }
}

/** The phone itself may ask any site. */
async function picture(url: string): Promise<string | false> {
  if (!url.startsWith('http')) return false
  const { status, data, headers } = await CapacitorHttp.get({ url, responseType: 'arraybuffer' })
  const type = Object.entries(headers).find(([name]) => name.toLowerCase() === 'content-type')?.[1]
  return status < 400 && `data:${type ?? 'image/png'};base64,${plainText(data)}`
}

/** Pictures of pages with this height. */
async function cut(whole: HTMLCanvasElement, height: number): Promise<PicturePage[]> {
  const pages: PicturePage[] = []
  for (let top = 0; top < whole.height; top += height) {
    const page = document.createElement('canvas')
    page.width = whole.width
    page.height = Math.min(height, whole.height - top)
    page.getContext('2d')!.drawImage(whole, 0, -top)
    const jpeg = await new Promise<Blob | null>((resolve) => page.toBlob(resolve, 'image/jpeg', QUALITY))
    if (!jpeg) throw new Error('The page is too large for this phone')
    pages.push({
      jpeg: new Uint8Array(await jpeg.arrayBuffer()),
      width: page.width,
      height: page.height,
    })
  }
  return pages
}

/** The page names its pictures and styles from where it was; here it is elsewhere. */
function complete(html: string, address: string): string {
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const name of ['src', 'href'])
    for (const node of page.querySelectorAll(`[${name}]`)) {
      const place = node.getAttribute(name)!
      if (URL.canParse(place, address)) node.setAttribute(name, new URL(place, address).href)
    }
  return page.documentElement.outerHTML
}
