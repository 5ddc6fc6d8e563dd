// Draws a picture anew, so that it is smaller or has another format.

export interface Wanted {
  /** In pixels. The picture keeps its form, and never grows. */
  width?: number
  height?: number
  /** In percent. */
  quality?: number
  type: 'png' | 'jpeg'
}

/** Gives the picture itself when it is already as it is wanted. */
export async function redraw(content: Blob, { width, height, quality, type }: Wanted): Promise<Blob> {
  const picture = await createImageBitmap(content)
  const scale = Math.min(1, (width ?? Infinity) / picture.width, (height ?? Infinity) / picture.height)
  const format = `image/${type}`
  if (scale === 1 && quality === undefined && content.type === format) return content
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  const drawn = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, format, quality === undefined ? undefined : quality / 100),
  )
  if (!drawn) throw new Error('The picture can’t be drawn')
  return drawn
}
