// Loads a script, a style sheet or a file of SVG symbols into the page. Resolves when it is there, and rejects when
// that fails.

import type { Client } from '../client'
import { abs } from '../browser/addresses'
import { patientFetch } from '../../common/patientFetch'

export function loadScript(client: Client, url: string): Promise<void> {
  const script = document.createElement('script')
  script.src = abs(client, url)
  return arrival(client, script, () => document.body.append(script))
}

export async function loadCss(client: Client, url: string): Promise<void> {
  const address = abs(client, url)
  // The page has brought it already.
  const early = document.querySelector<HTMLLinkElement>(`link[media=print][href="${CSS.escape(address)}"]`)
  if (early?.sheet) {
    early.media = 'all'
    return
  }
  const add = (): Promise<void> => {
    const link = document.createElement('link')
    link.rel = 'stylesheet'
    link.href = address
    // Sheets of libraries come first in the head, so that earlier sheets and the app's own style win over them.
    return arrival(client, link, () => client.mainFrame.lastHeadObject.after(link))
  }
  try {
    await add()
  } catch (error) {
    // Nobody can use an app without its own sheets.
    if (new URL(address, document.baseURI).origin !== location.origin) throw error
    const { ok } = await patientFetch(address)
    if (!ok) throw error
    await add()
  }
}

export async function loadSvg(client: Client, url: string): Promise<void> {
  const answer = await fetch(abs(client, url))
  if (!answer.ok) throw new Error(`The server answered ${answer.status}`)
  addSprites(client, await answer.text())
}

/** Puts the SVG element at the start of the page, from where its symbols can be used. */
export function addSprites(client: Client, text: string): void {
  const scratch = document.createElement('div')
  scratch.innerHTML = text
  const sprites = scratch.querySelector(':scope > svg')
  if (!sprites) return
  document.body.prepend(sprites)
  client.mainFrame.addedObjects.push(sprites)
}

function arrival(client: Client, node: HTMLScriptElement | HTMLLinkElement, add: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    node.onload = () => {
      client.mainFrame.addedObjects.push(node)
      resolve()
    }
    node.onerror = () => {
      node.remove()
      reject(new Error('The address gives no such file'))
    }
    add()
  })
}
