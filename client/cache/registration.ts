// Lets the browser keep the app, and offer its user to put it on the home screen. Both begin after his first tap, so that
// nothing of it holds up the first visit.

const WORKER = 'serviceWorker.js'
const MANIFEST = 'app.webmanifest'
/** Milliseconds after the tap, in which its own answer comes first. */
const PAUSE = 3000

export function keepApp(): void {
  // In a frame somebody else has installed the app.
  if (!('serviceWorker' in navigator) || window.parent !== window) return
  addEventListener('pointerdown', () => setTimeout(register, PAUSE), { once: true, passive: true })
}

function register(): void {
  const link = document.createElement('link')
  document.head.append(Object.assign(link, { rel: 'manifest', href: `/${MANIFEST}` }))
  navigator.serviceWorker.register(`/${WORKER}`).catch((error: unknown) => {
    console.warn('The app can’t be opened without a network:', error)
  })
}
