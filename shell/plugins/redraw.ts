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
  const picture = await read(content)
  const { naturalWidth, naturalHeight } = picture
  const scale = Math.min(1, (width ?? Infinity) / naturalWidth, (height ?? Infinity) / naturalHeight)
  const format = `image/${type}`
  if (scale === 1 && quality === undefined && content.type === format) return content
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(naturalHeight * scale))
  const paper = canvas.getContext('2d')!
  if (type === 'jpeg') {
    // What is transparent would become black.
    paper.fillStyle = 'white'
    paper.fillRect(0, 0, canvas.width, canvas.height)
  }
  paper.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const drawn = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, format, quality === undefined ? undefined : quality / 100),
  )
  if (!drawn) throw new Error('The picture can’t be drawn')
  return drawn
}

/** As an element it is upright on all phones. `createImageBitmap` takes no notice on some iPhones of how the camera was held. */
async function read(content: Blob): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.src = URL.createObjectURL(content)
  try {
    await picture.decode()
  } finally {
    URL.revokeObjectURL(picture.src)
  }
  return picture
}
