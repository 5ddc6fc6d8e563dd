// A keyboard on the screen, the phone's own or one of ours, takes room from the pages: they end at its upper edge, and the
// field that it opened for stays in sight.

import type { Client } from '../../widget'

const HEIGHT = '--keyboard-height'

/** Follows the phone's keyboard, of which the native shell tells. */
export function followKeyboard(client: Client): void {
  const { device } = client.mainFrame
  device.onChangeKeyboardVisibility = (isOpen) => {
    showKeyboard(client, isOpen && !resizesItself(client) ? (device.keyboardHeight ?? 0) : 0, isOpen)
    // Whoever closes the keyboard is done with the field.
    if (!isOpen && document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }
  // The pages move by themselves: the phone must not move them as well.
  device.processRequest({ obj: 'device-keyboard', id: 'disableScroll', cnt: { disable: true } })
}

/** `height` in pixels, 0 where it covers nothing. */
export function showKeyboard({ root }: Client, height: number, isOpen = height > 0): void {
  root.classList.toggle('keyboard-open', isOpen)
  root.style.setProperty(HEIGHT, `${height}px`)
  const field = document.activeElement
  if (isOpen && field && field !== root && root.contains(field)) field.scrollIntoView({ block: 'nearest' })
}

/** Android makes the page smaller, unless the app fills the screen. */
function resizesItself({ mainFrame }: Client): boolean {
  const fillsScreen = innerHeight === screen.height || innerHeight === screen.width
  return mainFrame.device.operatingSystem === 'android' && !fillsScreen
}
