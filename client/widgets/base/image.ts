// A picture.

import { plainText } from '../../../common/texts'
import { abs } from '../../browser/addresses'
import type { PropertySet } from '../../element/description'
import { Element } from '../../element/element'
import { recordOf } from '../../element/events'
import { Arrival } from './arrival'

/** A picture that arrives within so many milliseconds was in the cache. */
const CACHE_TIME = 50

export class ImageWidget extends Element {
  private readonly image = document.createElement('img')
  private readonly arrival = new Arrival(this, this.image, CACHE_TIME)

  protected override createNode(): HTMLElement {
    // Most pictures only repeat the text beside them, so by default they have no description.
    this.image.alt = ''
    return this.image
  }

  override updateElement(props: PropertySet): void {
    for (const size of ['width', 'height']) if (props[size] === '') delete props[size]
    const { src } = props
    delete props.src
    super.updateElement(props)
    if (src !== undefined) this.show(plainText(src ?? ''))
  }

  protected override get ownEvents(): readonly string[] {
    return ['onLoad']
  }

  override attachEvents(events: readonly string[] = []): void {
    super.attachEvents(events)
    if (events.includes('onLoad')) this.image.addEventListener('load', (event) => this.report(event))
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.arrival.cancel()
    super.close(firstLevel, triggerAnimation)
  }

  private show(address: string): void {
    if (address) {
      this.arrival.begin()
      this.image.src = abs(this.client, address)
    } else {
      this.arrival.cancel()
      // A picture with an empty address would report an error.
      this.image.removeAttribute('src')
    }
  }

  private report(event: Event): void {
    this.client.mainFrame.sendEvents([
      ...this.sendProp('width', 'height', 'naturalWidth', 'naturalHeight'),
      { obj: this.id, id: 'onLoad', content: recordOf(this.client, event) },
    ])
  }
}
