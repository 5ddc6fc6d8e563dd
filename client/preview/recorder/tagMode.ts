// While a recording pauses, its maker clicks on what must still be the same in each replay, and chooses what of it.

import type { Client } from '../../client'
import { makeButton } from '../panel/button'
import type { Recorder } from './recorder'
import type { TestedSession } from './testedSession'
import { describeElement, elementAt, markNode } from './things'
import type { Thing } from './walk'

const PICKED = '3px solid #2857c5'
/** In use, taps go through these to the row around them. */
const WORDS = 'ion-label, ion-badge { pointer-events: auto !important; }'

/** What people check most often. */
export const FAVOURITES = ['innerText', 'innerHTML', 'content']

export class TagMode {
  readonly node = document.createElement('div')
  private readonly style: HTMLStyleElement
  private readonly listening = new AbortController()
  /** Of the last click. An answer that comes later belongs to an earlier one. */
  private picked: Thing | undefined

  constructor(
    client: Client,
    private readonly session: TestedSession,
    private readonly recorder: Recorder,
    /** Names of properties. The one that was chosen last comes first. */
    private readonly favourites: string[],
    onError: (error: unknown) => void,
  ) {
    this.node.textContent = 'Click on what must stay the same.'
    const { ownerDocument: page } = client.root
    this.style = page.createElement('style')
    this.style.textContent = WORDS
    page.head.append(this.style)
    const options = { capture: true, signal: this.listening.signal }
    for (const type of ['pointerdown', 'mousedown', 'touchstart', 'click'])
      page.defaultView!.addEventListener(
        type,
        (event) => {
          // The app stands still meanwhile.
          event.preventDefault()
          event.stopImmediatePropagation()
          if (type === 'click') this.pick(client, event.target as HTMLElement).catch(onError)
        },
        options,
      )
  }

  end(): void {
    this.listening.abort()
    this.style.remove()
    this.node.remove()
  }

  private async pick(client: Client, target: HTMLElement): Promise<void> {
    const element = elementAt(client, target)
    if (!element) return
    const { id, node } = element
    const thing = describeElement(client, element)
    this.picked = thing
    // A second click takes the choice back.
    if (this.recorder.dropChecks(thing)) return
    markNode(node, PICKED)
    const properties = await this.session.read(client, id)
    if (this.picked === thing) this.show(thing, properties)
  }

  private show(thing: Thing, properties: Readonly<Record<string, unknown>>): void {
    const names = Object.keys(properties).toSorted()
    const { favourites } = this
    const preselected = favourites.find((name) => names.includes(name))
    const boxes = names.map((name) => {
      const box = document.createElement('input')
      box.type = 'checkbox'
      box.value = name
      box.checked = name === preselected
      const label = document.createElement('label')
      const value = properties[name]
      label.append(box, ` ${name}: ${typeof value === 'string' ? value : JSON.stringify(value)}`)
      return label
    })
    const title = document.createElement('b')
    title.textContent = thing.place
    const confirm = makeButton('Check these', () => {
      for (const { value: property } of this.node.querySelectorAll<HTMLInputElement>(':checked')) {
        favourites.splice(0, favourites.length, property, ...favourites.filter((name) => name !== property))
        this.recorder.note({ do: 'check', on: thing, property, value: properties[property] })
      }
      this.node.textContent = 'Click on what must stay the same, or go on.'
    })
    this.node.replaceChildren(title, ...boxes, confirm)
    this.node.className = 'properties'
  }
}
