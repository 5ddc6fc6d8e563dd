// Reports presses of a mouse or finger on a node, each of them once.

/** After a touch, browsers also send mouse events. Those within so many milliseconds are ignored. */
const IMAGINED_CLICK_TIME = 1000

/** Gives a function that ends the listening. */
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
