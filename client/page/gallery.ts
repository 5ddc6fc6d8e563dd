// A page of development that shows all widgets. The address can name a group and a look. Without a look it shows all
// four side by side, below links to all groups.

import { isRecord } from '../../common/values'
import { startOffline } from './startOffline'

const SCRIPTS = ['../server/phone.js', '../server/gallery.js']
const LOOKS = [
  'platform=md&dark=true',
  'platform=ios&dark=true',
  'platform=md&dark=false',
  'platform=ios&dark=false',
]
/** Milliseconds. All looks load their widgets at the same time. */
const LONGEST_LOAD = 120_000

const query = new URLSearchParams(location.search)
if (query.has('platform'))
  await startOffline({ classesToLoad: SCRIPTS, appVersion: '', requirementTimeout: LONGEST_LOAD })
else showLooks(query.get('group') ?? '')

function showLooks(group: string): void {
  const links = document.createElement('nav')
  links.style.cssText = 'padding:8px;font:14px/2 sans-serif'
  // The frames know the groups.
  addEventListener('message', ({ data, origin }: MessageEvent<unknown>) => {
    if (origin === location.origin && isRecord(data) && Array.isArray(data.groups))
      links.replaceChildren(
        ...(data.groups as string[]).flatMap((name) => [linkTo(name, name === group), ' ']),
      )
  })
  const looks = document.createElement('main')
  looks.style.cssText = 'display:flex;gap:16px;flex-wrap:wrap;background:#888'
  looks.append(
    ...LOOKS.map((look) => {
      const frame = document.createElement('iframe')
      frame.src = `?group=${encodeURIComponent(group)}&${look}`
      frame.title = look
      frame.style.cssText = 'width:390px;height:844px;border:0'
      return frame
    }),
  )
  document.body.replaceChildren(links, looks)
  document.body.style.margin = '0'
}

function linkTo(group: string, isShown: boolean): HTMLAnchorElement {
  const link = document.createElement('a')
  link.href = `?group=${encodeURIComponent(group)}`
  link.textContent = group
  link.style.cssText = `padding:4px 8px;color:#123a6b;${isShown ? 'background:#ffc700' : ''}`
  if (isShown) link.ariaCurrent = 'page'
  return link
}
