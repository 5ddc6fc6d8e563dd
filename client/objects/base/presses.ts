// Presses of a mouse or a finger on a node, each told once.

/** After a touch, browsers send the mouse events of an imagined click. */
const IMAGINED_CLICK_TIME = 1000

/** Returns what ends the listening. */
export function onEachPress(node: HTMLElement, onPress: (event: Event) => void): () => void {
  let lastTouch = -Infinity
  const onTouch = (event: Event): void => {
    lastTouch = event.timeStamp
    onPress(event)
  }
  const onMouse = (event: Event): void => {
    if (event.timeStamp - lastTouch > IMAGINED_CLICK_TIME) onPress(event)
  }
  node.addEventListener('touchend', onTouch)
  node.addEventListener('mousedown', onMouse)
  return () => {
    node.removeEventListener('touchend', onTouch)
    node.removeEventListener('mousedown', onMouse)
  }
}
