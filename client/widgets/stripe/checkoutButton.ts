// A button that opens the payment panel of the native shell. The shell then sends "onPay" with the card's token.
// Browsers have no such panel, because the service no longer offers one.

import type { ElementDescription, PropertySet } from '../../widget'
import { Button } from '../base/button'

/** The panel's names for the properties of the button. */
const SETTINGS = {
  logo: 'image',
  title: 'name',
  text: 'description',
  amount: 'amount',
  currency: 'currency',
  email: 'email',
  panelLabel: 'panelLabel',
  allowRememberMe: 'allowRememberMe',
} as const

export class CheckoutButton extends Button {
  private readonly settings: Record<string, unknown> = {}
  private readonly leave = new AbortController()

  override build(description: ElementDescription): void {
    super.build(description)
    const { signal } = this.leave
    this.domObj.addEventListener('click', (event) => {
      event.preventDefault()
      if (!this.client.mainFrame.isClickPrevented()) this.ask('handlerOpen', this.settings)
    })
    window.addEventListener('popstate', () => this.ask('handlerClose', {}), { signal })
  }

  override updateElement(props: PropertySet): void {
    for (const [name, setting] of Object.entries(SETTINGS)) {
      if (!(name in props)) continue
      this.settings[setting] = props[name] ?? undefined
      delete props[name]
    }
    if (props.key !== undefined) this.ask('configure', { key: props.key, obj: this.id, id: 'onPay' })
    delete props.key
    super.updateElement(props)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.leave.abort()
    super.close(firstLevel, triggerAnimation)
  }

  private ask(id: string, cnt: object): void {
    const { device } = this.client.mainFrame
    if (device.insideShell) device.processRequest({ obj: 'device-stripe', id, cnt })
    else if (id === 'handlerOpen') console.warn('Only the native shell has a payment panel.')
  }
}
