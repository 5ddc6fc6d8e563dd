// Small widgets that show one thing each: a link, a text in a line, a gauge, an icon of the page's own, another page.

import { plainText } from '../../../common/texts'
import { isScriptAddress } from '../../browser/addresses'
import { createSvg } from '../../browser/createSvg'
import type { PropertySet } from '../../element/description'
import { Element } from '../../element/element'
import { safeHtml } from '../../browser/safeHtml'
import { Arrival } from './arrival'

export class LinkWidget extends Element {
  protected override createNode(): HTMLElement {
    const link = document.createElement('a')
    link.addEventListener('click', (event) => {
      if (this.client.mainFrame.isEditing()) event.preventDefault()
    })
    return link
  }
}

export class SpanWidget extends Element {
  protected override createNode(): HTMLElement {
    return document.createElement('span')
  }
}

export class MeterWidget extends Element {
  protected override createNode(): HTMLElement {
    return document.createElement('meter')
  }
}

/** An icon. `src`: the id of a symbol in the picture sheets of the page. */
export class SvgWidget extends Element {
  private readonly symbol = createSvg('use', {})

  protected override createNode(): HTMLElement {
    // Both are used in the same way here, except for the class name.
    return createSvg('svg', {}, this.symbol) as unknown as HTMLElement
  }

  override updateElement(props: PropertySet): void {
    const { src, className } = props
    delete props.src
    delete props.className
    if (src) this.symbol.setAttribute('href', `#${plainText(src)}`)
    if (className !== undefined) this.setClassName(plainText(className ?? ''))
    super.updateElement(props)
  }
}

export class FrameWidget extends Element {
  private readonly frame = document.createElement('iframe')
  private readonly arrival = new Arrival(this, this.frame, 0)

  protected override createNode(): HTMLElement {
    return this.frame
  }

  override updateElement(props: PropertySet): void {
    const { src, innerHTML } = props
    delete props.src
    delete props.innerHTML
    super.updateElement(props)
    const address = plainText(src ?? '')
    if (src !== undefined && !isScriptAddress(address)) this.goTo(address)
    // The frame may not be in the page yet. As an attribute the text waits until it is.
    if (innerHTML) this.frame.srcdoc = safeHtml(this.client, innerHTML)
  }

  /** Without an address the frame becomes empty. */
  private goTo(address: string): void {
    if (address) this.arrival.begin()
    else this.arrival.cancel()
    this.frame.src = address || 'about:blank'
    // As long as the frame has a text, that wins over the address.
    this.frame.removeAttribute('srcdoc')
  }
}
