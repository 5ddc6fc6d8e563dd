// A page of development that shows all widgets. The address can name a group and a look. Without a look it shows all
// four side by side.

import { startOffline } from './startOffline'

const SCRIPTS = ['../server/phone.js', '../server/gallery.js']
const LOOKS = [
  'platform=md&dark=true',
  'platform=ios&dark=true',
  'platform=md&dark=false',
  'platform=ios&dark=false',
]

const query = new URLSearchParams(location.search)
if (query.has('platform')) await startOffline({ classesToLoad: SCRIPTS, appVersion: '' })
else showLooks(query.get('group') ?? '')

function showLooks(group: string): void {
  const frames = LOOKS.map((look) => {
    const frame = document.createElement('iframe')
    frame.src = `?group=${encodeURIComponent(group)}&${look}`
    frame.style.cssText = 'width:390px;height:844px;border:0'
    return frame
  })
  document.body.replaceChildren(...frames)
  document.body.style.cssText = 'margin:0;display:flex;gap:16px;flex-wrap:wrap;background:#888'
}
