// Makes a node with its class words and contents.

export function create<Tag extends string>(
  tag: Tag,
  words?: string,
  ...children: (Node | string)[]
): Tag extends keyof HTMLElementTagNameMap ? HTMLElementTagNameMap[Tag] : HTMLElement
export function create(tag: string, words = '', ...children: (Node | string)[]): HTMLElement {
  const node = document.createElement(tag)
  if (words) node.className = words
  // A button of another type would send the form around it.
  if (node instanceof HTMLButtonElement) node.type = 'button'
  node.append(...children)
  return node
}

/** `style`: CSS text or class words. */
export function addStyle(node: HTMLElement, style: unknown): void {
  if (typeof style !== 'string' || style === '') return
  if (style.includes(':')) node.style.cssText += `;${style}`
  else node.classList.add(...style.split(/\s+/).filter((word) => word !== ''))
}
