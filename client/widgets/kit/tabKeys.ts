// Arrow keys go through the tabs of a bar, and from the last to the first.

export function goThroughTabs(event: KeyboardEvent, tabs: readonly HTMLElement[]): void {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
  const at = tabs.indexOf(document.activeElement as HTMLElement)
  if (!step || at < 0) return
  event.preventDefault()
  tabs.at((at + step) % tabs.length)?.focus()
}
