// Writes a PDF file whose pages are pictures.

import { stringToBuffer } from '../../common/buffers'

export interface PicturePage {
  readonly jpeg: Uint8Array<ArrayBuffer>
  /** In pixels. */
  readonly width: number
  readonly height: number
}

/** `width` and `height`: of all pages, in points. A shorter picture stands at the top of its page. */
export function pdfOf(pages: readonly PicturePage[], width: number, height: number): Blob {
  const parts: Uint8Array<ArrayBuffer>[] = []
  /** Where each object begins. */
  const places: number[] = []
  let length = 0
  const add = (...content: (string | Uint8Array<ArrayBuffer>)[]): void => {
    for (const one of content) {
      const bytes = typeof one === 'string' ? stringToBuffer(one) : one
      parts.push(bytes)
      length += bytes.length
    }
  }
  const object = (...content: (string | Uint8Array<ArrayBuffer>)[]): void => {
    places.push(length)
    add(`${places.length} 0 obj\n`, ...content, '\nendobj\n')
  }
  add('%PDF-1.4\n')
  // Each page has three objects: itself, what it draws, and the picture.
  const numbers = pages.map((_, index) => 3 + 3 * index)
  object('<</Type/Catalog/Pages 2 0 R>>')
  object(`<</Type/Pages/Count ${pages.length}/Kids[${numbers.map((at) => `${at} 0 R`).join(' ')}]>>`)
  for (const [index, { jpeg, ...size }] of pages.entries()) {
    const at = numbers[index]!
    const shown = (width * size.height) / size.width
    const drawing = `${width} 0 0 ${shown} 0 ${height - shown} cm /P Do`
    object(
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${width} ${height}]`,
      `/Contents ${at + 1} 0 R/Resources<</XObject<</P ${at + 2} 0 R>>>>>>`,
    )
    object(`<</Length ${drawing.length}>>stream\n${drawing}\nendstream`)
    object(
      `<</Type/XObject/Subtype/Image/Width ${size.width}/Height ${size.height}/ColorSpace/DeviceRGB`,
      `/BitsPerComponent 8/Filter/DCTDecode/Length ${jpeg.length}>>stream\n`,
      jpeg,
      '\nendstream',
    )
  }
  const table = length
  const rows = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`)
  add(`xref\n0 ${places.length + 1}\n0000000000 65535 f \n${rows.join('')}`)
  add(`trailer<</Size ${places.length + 1}/Root 1 0 R>>\nstartxref\n${table}\n%%EOF\n`)
  return new Blob(parts, { type: 'application/pdf' })
}
