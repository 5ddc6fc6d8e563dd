// Reads a text in slices and hands out its lines, each with its line break.

const SLICE = 64 * 1024

/** Browsers don't know all encodings that files can name. They read those as UTF-8. */
export function decoderFor(encoding: string | null): TextDecoder {
  try {
    return new TextDecoder(encoding ?? 'utf-8')
  } catch {
    return new TextDecoder()
  }
}

export async function* readLines(content: Blob, encoding: string | null): AsyncGenerator<string> {
  const decoder = decoderFor(encoding)
  let rest = ''
  for (let start = 0; start < content.size; start += SLICE) {
    const slice = await content.slice(start, start + SLICE).arrayBuffer()
    rest += decoder.decode(slice, { stream: start + SLICE < content.size })
    // A carriage return at the end of a slice isn't taken yet, since its line feed may follow.
    const lines = rest.match(/[^\r\n]*(?:\r\n|\n|\r(?!$))/g) ?? []
    rest = rest.slice(lines.join('').length)
    yield* lines
  }
  if (rest !== '') yield rest
}
