// The PDF plugin. On a phone its launcher makes the files; for a session on the cloud the cloud does.

import { base64ToBuffer, bufferToBase64 } from '../../common/buffers'
import { generateUID36 } from '../../common/ids'
import { asRecord } from '../../common/values'
import type { File } from '../fs/file'
import { DevicePlugin } from './plugin'

/** `filename`: a permanent file. "base64" gives its content in place of a file. */
interface PdfOptions {
  documentSize?: string
  orientation?: string
  filename?: string
  type?: string
}

export class Pdf extends DevicePlugin {
  /**
   * The source travels twice: under `html` in the record for the device, and bare for `printPage`,
   * which takes no such record.
   */
  fromData(source: unknown, options?: unknown): Promise<unknown> {
    return this.make('fromData', { html: source, options }, source, options)
  }

  fromURL(source: unknown, options?: unknown): Promise<unknown> {
    return this.make('fromURL', { url: source, options }, source, options)
  }

  /**
   * Offline, the device gets `sent` with the caller's options unchanged, and its refusal rejects
   * as it is. Otherwise `printPage` fills the file, and its failures get the "Conversion error:"
   * prefix.
   */
  private async make(method: string, sent: object, source: unknown, given: unknown): Promise<unknown> {
    const { session } = this.device
    const { application, fs } = session
    const options: PdfOptions = asRecord(given)
    const { documentSize, orientation, filename, type } = options
    // Without a name, each call gets a generated one, so that results don't overwrite each other.
    const file = fs.file(filename || `${generateUID36()}.pdf`)
    if (application.isOffline()) {
      const made = await this.callDevice(method, sent)
      // Browsers make none.
      if (type === 'base64' || typeof made !== 'string') return made
      // The device answers with base64 text, which must be decoded before it is written.
      await file.writeContent(base64ToBuffer(made))
      return file
    }
    if (!application.printPage) throw new Error('Conversion error:this server prints no pages')
    try {
      const landscape = orientation === 'landscape'
      // An absent or empty `documentSize` spreads nothing, so `format` is left out; "A4" gives
      // `format: 'A4'`.
      await application.printPage(session, source as string | File, {
        ...(documentSize && { format: documentSize }),
        landscape,
        outputFile: file,
      })
    } catch (error) {
      throw new Error(`Conversion error:${error instanceof Error ? error.message : String(error)}`, {
        cause: error,
      })
    }
    if (type !== 'base64') return file
    const content = await file.readContent()
    // The file only carried the content, so it goes once that has been read.
    await file.remove()
    return bufferToBase64(content)
  }
}
