/** Runs the work when the page has shown its next frame. Hidden pages show none, and don't wait. */
export function afterNextFrame(run: () => void): void {
  if (document.hidden) run()
  else requestAnimationFrame(() => setTimeout(run))
}
