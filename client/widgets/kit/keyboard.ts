// Makes room for a keyboard on the screen, the phone's own or one of ours. The pages end at its upper edge, and the
// field for which it has opened stays in sight.

import type { Client } from '../../widget'

const HEIGHT = '--keyboard-height'

/** Does so for the phone's keyboard. The native shell reports it. */
export function followKeyboard(client: Client): void {
  const { device } = client.mainFrame
  device.onChangeKeyboardVisibility = (isOpen) => {
    showKeyboard(client, isOpen && !resizesItself(client) ? (device.keyboardHeight ?? 0) : 0, isOpen)
    // When the user closes the keyboard he has finished with the field.
    if (!isOpen && document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }
  // The pages make room themselves. The phone must not move them, too.
  device.processRequest({ obj: 'device-keyboard', id: 'disableScroll', cnt: { disable: true } })
}

/** `height`: pixels; 0 when the keyboard covers nothing. */
export function showKeyboard({ root }: Client, height: number, isOpen = height > 0): void {
  root.classList.toggle('keyboard-open', isOpen)
  root.style.setProperty(HEIGHT, `${height}px`)
  const field = document.activeElement
  if (isOpen && field && field !== root && root.contains(field)) field.scrollIntoView({ block: 'nearest' })
}

/** Android makes the page smaller itself, unless the app fills the whole screen. */
function resizesItself({ mainFrame }: Client): boolean {
  const fillsScreen = innerHeight === screen.height || innerHeight === screen.width
  return mainFrame.device.operatingSystem === 'android' && !fillsScreen
}
