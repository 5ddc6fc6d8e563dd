// Starts the launcher from its page. A phone has its files on board, but in a browser they may get lost on the way.

import { loadScripts } from '../../common/lostScripts'

loadScripts(async () => {
  const { sheet, href } = document.querySelector<HTMLLinkElement>('link[rel=stylesheet]')!
  if (!sheet) await added('link', { rel: 'stylesheet', href })
  await added('script', { type: 'module', src: 'launcher.js' })
}).catch(reportError)

function added(name: 'link' | 'script', properties: object): Promise<unknown> {
  const node = document.createElement(name)
  return new Promise((resolve, reject) => {
    document.head.append(Object.assign(node, properties, { onload: resolve, onerror: reject }))
  })
}
