/** Makes a node that isn't a button work like one, with keys and for screen readers, too. */
export function likeButton(node: HTMLElement, onPress: (event: Event) => void): void {
  node.role = 'button'
  node.tabIndex = 0
  node.addEventListener('click', onPress)
  node.addEventListener('keydown', (event) => {
    if (event.target !== node || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    event.stopPropagation()
    if (!event.repeat) node.click()
  })
}
