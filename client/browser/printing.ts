// Prints a file through a hidden frame.

/** Milliseconds that the frame stays, where the browser doesn't report the end of the print dialog. */
const FRAME_LIFE = 60_000

/** Resolves when the print dialog has closed. */
export async function printFile(href: string): Promise<void> {
  const answer = await fetch(href)
  if (!answer.ok) throw new Error(`The server answered ${answer.status}`)
  // A page may only print frames of its own origin. This address has it.
  const address = URL.createObjectURL(await answer.blob())
  const frame = document.createElement('iframe')
  frame.style.cssText = 'position: fixed; width: 0; height: 0; border: 0; visibility: hidden'
  try {
    await load(frame, address)
    await showDialog(frame.contentWindow!)
  } finally {
    frame.remove()
    URL.revokeObjectURL(address)
  }
}

function load(frame: HTMLIFrameElement, address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    frame.onload = () => resolve()
    frame.onerror = () => reject(new Error('The file could not be shown'))
    frame.src = address
    document.body.append(frame)
  })
}

function showDialog(content: Window): Promise<void> {
  return new Promise((resolve) => {
    content.addEventListener('afterprint', () => resolve(), { once: true })
    setTimeout(resolve, FRAME_LIFE)
    content.focus()
    content.print()
  })
}
