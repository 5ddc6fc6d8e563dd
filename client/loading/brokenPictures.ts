// Browsers don't try again to load a picture that has failed, for example while the network was away.

/** Loads the page's broken pictures again. Those that are there stay as they are. */
export function loadBrokenPictures(): void {
  for (const image of document.images)
    // oxlint-disable-next-line no-self-assign -- this starts a new request
    if (image.complete && image.naturalWidth === 0 && image.src) image.src = image.src
  // A broken background can't be told from others. Each is taken away and put back before the page paints.
  const filled = [...document.querySelectorAll<HTMLElement>('[style*="url("]')].map(({ style }) => ({
    style,
    picture: style.backgroundImage,
  }))
  for (const { style, picture } of filled) if (picture) style.backgroundImage = 'none'
  document.body.getBoundingClientRect()
  for (const { style, picture } of filled) if (picture) style.backgroundImage = picture
}
