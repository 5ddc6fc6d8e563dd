// Reads an open file piece by piece, for file systems that have its whole content as a blob.

export interface ReadableFile {
  content?: Blob
  /** Absent when the file isn't open for reading. */
  readPosition?: number
}

/** Reads from the offset, or from where the last read ended. Without a length it reads the rest. */
export async function readBlock(
  file: ReadableFile,
  length?: number | null,
  offset?: number | null,
): Promise<Uint8Array> {
  if (!file.content || file.readPosition === undefined) throw new Error('file not open')
  const start = offset ?? file.readPosition
  const end = length ? start + length : file.content.size
  const block = file.content.slice(start, end)
  if (block.size === 0) throw new Error('File EOF')
  file.readPosition = end
  return new Uint8Array(await block.arrayBuffer())
}
