// The files that a driver has open. Each has one reader and one writer, and is read line by line until somebody has heard
// enough.

import type { File } from './file'

interface OpenFile<Reader, Writer> {
  reader?: Reader
  writer?: Writer
  isStopped?: boolean
}

export class OpenFiles<Reader, Writer> {
  private readonly files = new WeakMap<File, OpenFile<Reader, Writer>>()

  /** What is open of the file: nothing, if need be. */
  of(file: File): OpenFile<Reader, Writer> {
    const known = this.files.get(file)
    if (known) return known
    const fresh: OpenFile<Reader, Writer> = {}
    this.files.set(file, fresh)
    return fresh
  }

  readerOf(file: File): Reader {
    const { reader } = this.of(file)
    if (!reader) throw new Error('File not opened')
    return reader
  }

  writerOf(file: File): Writer {
    const { writer } = this.of(file)
    if (!writer) throw new Error('File not open for write')
    return writer
  }

  async readLine(
    file: File,
    linesOf: (reader: Reader) => AsyncIterable<string>,
    onLine: (line: string) => void,
  ): Promise<void> {
    const reader = this.readerOf(file)
    const state = this.of(file)
    state.isStopped = false
    for await (const line of linesOf(reader)) {
      if (state.isStopped) return
      onLine(line)
    }
  }

  break(file: File): void {
    this.of(file).isStopped = true
  }

  /** Gives what was open. */
  close(file: File): OpenFile<Reader, Writer> {
    this.break(file)
    const closed = this.of(file)
    this.files.delete(file)
    return closed
  }
}
