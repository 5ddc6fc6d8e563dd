// Writes what stands around the file of a multipart form, and the fields before it.

import { generateUID36 } from '../ids'
import type { FilePart } from './types'

export interface FormFrame {
  contentType: string
  /** Comes before the content of the file. */
  head: string
  tail: string
}

export function formFrame(
  fields: readonly [name: string, value: string][],
  file?: Omit<FilePart<unknown>, 'file'>,
): FormFrame {
  const boundary = `form-${generateUID36()}`
  const parts = fields.map(
    ([name, value]) =>
      `--${boundary}\r\nContent-Disposition: form-data; name="${quoted(name)}"\r\n\r\n${value}\r\n`,
  )
  if (file) {
    const disposition = `form-data; name="${quoted(file.name)}"; filename="${quoted(file.fileName)}"`
    const type = file.contentType.replace(/[\r\n]/g, '')
    parts.push(`--${boundary}\r\nContent-Disposition: ${disposition}\r\nContent-Type: ${type}\r\n\r\n`)
  }
  return {
    contentType: `multipart/form-data; boundary=${boundary}`,
    head: parts.join(''),
    tail: `${file ? '\r\n' : ''}--${boundary}--\r\n`,
  }
}

/** A name in the form in which browsers write it. */
function quoted(text: string): string {
  return text.replaceAll('\n', '%0A').replaceAll('\r', '%0D').replaceAll('"', '%22')
}
