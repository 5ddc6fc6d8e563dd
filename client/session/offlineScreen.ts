// Covers the app while the connection to its session is lost.

import { createSvg } from '../browser/createSvg'
import './offlineScreen.css'

const FADE_DELAY = 10

/** Stays until the page reloads, which happens with the next connection. */
export function showOfflineScreen(root: HTMLElement): void {
  const sprite = createSvg('use', { href: '#icon-offlinestate' })
  const icon = createSvg('svg', { class: 'screencover-icon' }, sprite)
  const title = document.createElement('h1')
  title.textContent = "You're offline"
  const advice = document.createElement('h2')
  advice.append('Check your connection', document.createElement('br'), 'to continue the session')
  const content = document.createElement('div')
  content.className = 'app-screencover-content'
  content.append(icon, title, advice)
  const screen = document.createElement('div')
  screen.className = 'app-offline-screen'
  screen.append(content)
  root.append(screen)
  setTimeout(() => screen.classList.add('visible'), FADE_DELAY)
}
