// Reads colours as the browser gives them.

/** Red, green and blue up to 255. The browser writes mixed colours as "color(srgb 1 1 1)", with parts up to 1. */
export function channelsOf(colour: string): number[] {
  const whole = colour.startsWith('rgb') ? 1 : 255
  return (colour.match(/[\d.]+/g) ?? []).slice(0, 3).map((part) => Math.round(Number(part) * whole))
}

/** Light texts stand on a dark page. */
export function isOnDark(node: HTMLElement): boolean {
  return Math.max(...channelsOf(getComputedStyle(node).color)) > 128
}
