/** Reads the bytes and the media type of a data URI. Fails when the text isn't one. */
export function base64FileDecode(uri: string): Blob {
  const [header = '', payload = ''] = uri.split(',')
  const type = /:([^;]*)/.exec(header)?.[1]
  if (type === undefined) throw new Error('This is no data URI')
  const text = header.includes('base64') ? atob(payload) : percentDecode(payload)
  return new Blob([Uint8Array.from(text, (char) => char.charCodeAt(0))], { type })
}

function percentDecode(text: string): string {
  return text.replace(/%(?:u([0-9a-f]{4})|([0-9a-f]{2}))/gi, (_match, wide?: string, narrow?: string) =>
    String.fromCharCode(Number.parseInt(wide ?? narrow!, 16)),
  )
}
