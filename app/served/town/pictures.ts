// Draws the pictures of the town's shops, products and offers, and writes them where the app expects uploaded files.

import { copyFile, mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { drawIcon } from '../../../tools/styles/iconSets'
import { PICTURES } from '../resources'

type Colours = readonly [string, string]
type Place = readonly [x: number, y: number, size: number]

/**
 * Positions in the drawing of 900 by 500. The first is the large icon in the exact middle: 290 +
 * 320 / 2 = 450 and 90 + 320 / 2 = 250. `scene` takes an icon's place by its index, so it can't be
 * given more icons than there are places here.
 */
const SCENE: readonly Place[] = [
  [290, 90, 320],
  [70, 50, 120],
  [690, 70, 130],
  [640, 320, 130],
]

/** The files by their paths in the tenant's folder. */
export class Pictures {
  /**
   * Keyed by path, so a picture that several rows ask for is written once, and a later drawing
   * under the same path replaces the earlier one.
   */
  private readonly drawn = new Map<string, string>()
  private readonly copied = new Map<string, string>()

  /** A large icon with others around it, for the background of a shop or an offer. */
  scene(folder: string, name: string, colours: Colours, icons: readonly string[]): string {
    const around = icons.map((icon, index) => placed(icon, SCENE[index]!)).join('')
    return this.add(folder, name, drawing(900, 500, colours, around))
  }

  /** One icon on a ground. */
  tile(folder: string, icon: string, colours: Colours): string {
    // The colours become part of the file name, without their "#", so that the same icon on
    // another ground gets its own file: `bouquet-fff3c4-ffc700.svg`.
    const [from, to] = colours.map((colour) => colour.slice(1))
    return this.add(folder, `${icon}-${from}-${to}`, drawing(400, 400, colours, placed(icon, [90, 90, 220])))
  }

  /** Copies one of the app's own pictures. */
  copy(folder: string, file: string): string {
    // Folder and file are joined without a separator, so `folder` has to end with a slash. The
    // caller gets the bare file name for its row.
    this.copied.set(folder + file, join(PICTURES, file))
    return file
  }

  /** A page with a price list. */
  leaflet(folder: string, name: string, lines: readonly string[]): string {
    this.drawn.set(`${folder}${name}.pdf`, pdf(lines))
    return `${name}.pdf`
  }

  /**
   * Nothing reaches the disk before this call; the other methods just fill the two maps. The
   * folders are made first, since `writeFile` and `copyFile` don't create them.
   */
  async write(tenantFolder: string): Promise<void> {
    const place = (path: string): string => join(tenantFolder, path)
    const folders = new Set([...this.drawn.keys(), ...this.copied.keys()].map((path) => dirname(place(path))))
    for (const folder of folders) await mkdir(folder, { recursive: true })
    await Promise.all([
      ...Array.from(this.drawn, ([path, content]) => writeFile(place(path), content)),
      ...Array.from(this.copied, ([path, from]) => copyFile(from, place(path))),
    ])
  }

  private add(folder: string, name: string, content: string): string {
    this.drawn.set(`${folder}${name}.svg`, content)
    return `${name}.svg`
  }
}

function drawing(width: number, height: number, [from, to]: Colours, content: string): string {
  // `slice` makes the drawing fill its frame and cuts off what sticks out, instead of leaving
  // empty edges.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" preserveAspectRatio="xMidYMid slice"><defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient></defs><rect width="${width}" height="${height}" fill="url(#g)"/>${content}</svg>`
}

function placed(icon: string, [x, y, size]: Place): string {
  // An SVG inside another one is placed by its own `x`, `y`, `width` and `height`. A string
  // pattern replaces the first match alone, so tags further inside stay as they are.
  return drawIcon(icon).replace('<svg ', `<svg x="${x}" y="${y}" width="${size}" height="${size}" `)
}

/** A very small PDF document: one page of text. */
function pdf(lines: readonly string[]): string {
  // Parentheses delimit a string in PDF, and a backslash escapes, so "(a)" has to become "\(a\)".
  // `T*` moves to the next line.
  const shown = lines.map((line) => `(${line.replace(/[()\\]/g, '\\$&')}) Tj T*`).join('\n')
  // PDF measures from the bottom left corner. Lines start at height 780 and go down by 24, so the
  // 33rd is at 12 and further ones fall off the page.
  const content = `BT /F1 16 Tf 24 TL 60 780 Td\n${shown}\nET`
  // The position in this list is the object's number, counted from 1. References such as `4 0 R`
  // rely on it, so the order can't change alone.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ]
  let document = '%PDF-1.4\n'
  // The callback also appends to `document`, so each start is the length before its object. The
  // first is 9, the length of the header line. An entry of the table must be exactly 20 bytes
  // long, hence the space before the line break.
  const starts = objects.map((object, index) => {
    const start = document.length
    document += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${String(start).padStart(10, '0')} 00000 n \n`
  })
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${starts.join('')}`
  // `document` doesn't contain the table yet, so its length is the place where the table begins,
  // as `startxref` needs it.
  return `${document}${table}trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${document.length}\n%%EOF\n`
}
