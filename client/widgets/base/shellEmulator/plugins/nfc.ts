// Reads what is held to the phone, in browsers that can.

import type { PluginRequest } from '../pluginRequest'

/**
 * Scans for tags with the browser's `NDEFReader` and sends each reading to the app as a `Tag`
 * event. `listen` ends an earlier scan before it starts its own, and `unListen` aborts the signal
 * that both the scan and its listener hang on. A scan that fails is told by the same event, with
 * an `error`.
 */
interface NdefRecord {
  readonly recordType: string
  readonly mediaType?: string
  readonly id?: string
  readonly data?: DataView
}

interface Reading extends Event {
  readonly serialNumber: string
  readonly message: { readonly records: readonly NdefRecord[] }
}

/** The type library doesn't know it. */
interface Reader extends EventTarget {
  scan(options: { signal: AbortSignal }): Promise<void>
}

type WithReader = Window & { NDEFReader?: new () => Reader }

export class Nfc {
  private listening: AbortController | undefined

  isAvailable(request: PluginRequest): void {
    request.setResult('NDEFReader' in window)
  }

  async listen(request: PluginRequest): Promise<void> {
    const { NDEFReader } = window as WithReader
    // Without a reader the app hears nothing, so `isAvailable` is the way to find out.
    if (!NDEFReader) return
    this.unListen()
    const { signal } = (this.listening = new AbortController())
    const tell = (content: unknown): void => request.event('Tag', content)
    const reader = new NDEFReader()
    reader.addEventListener('reading', (event) => tell(recordOf(event as Reading)), { signal })
    await reader.scan({ signal }).catch((error: Error) => tell({ error: error.message }))
  }

  unListen(): void {
    this.listening?.abort()
    this.listening = undefined
  }
}

/** The browser's own object can't be sent. */
function recordOf({ serialNumber, message: { records } }: Reading): object {
  // A view may cover just a part of its buffer, hence the offset and length. The bytes 72 and 105
  // give `[72, 105]` and the text "Hi"; a record without data gives an empty list and an empty
  // text.
  const read = records.map(({ recordType, mediaType, id, data }) => ({
    recordType,
    mediaType,
    id,
    data: data ? [...new Uint8Array(data.buffer, data.byteOffset, data.byteLength)] : [],
    text: new TextDecoder().decode(data),
  }))
  // A serial number "04:a2:1b" becomes "04a21b". `textMessage` is left out when there are no
  // records.
  return {
    id: serialNumber.replaceAll(':', ''),
    ndefMessage: { records: read },
    ...(read.length > 0 && { textMessage: read.map(({ text }) => text) }),
  }
}
