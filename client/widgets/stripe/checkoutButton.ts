// A button that asks for the card with which an amount will be paid. The application side gets the card in the form of the
// card field's token, and charges it on the cloud.

import { plainText } from '../../../common/texts'
import type { PropertySet } from '../../widget'
import { Button } from '../base/button'
import { create } from '../kit/create'
import { ownWords } from '../kit/ownWords'
import { Panel } from '../kit/panel'
import { CardInput } from './cardInput'

/** What the panel shows. */
interface Offer {
  key?: unknown
  logo?: unknown
  title?: unknown
  text?: unknown
  /** In cents, or whatever the currency's smallest coin is. */
  amount?: unknown
  currency?: unknown
  /** The text of the panel's button. "{{amount}}" in it stands for the amount. */
  panelLabel?: unknown
  /** Comes back with the card, for whoever sends the receipt. */
  email?: unknown
  /** The card service asks this by itself. */
  allowRememberMe?: unknown
}

const NAMES = [
  'key',
  'logo',
  'title',
  'text',
  'amount',
  'currency',
  'panelLabel',
  'email',
  'allowRememberMe',
] as const satisfies (keyof Offer)[]

const AMOUNT = '{{amount}}'
const PAY = `Paga ${AMOUNT}`

export class CheckoutButton extends Button {
  private readonly offer: Offer = {}
  private leave: (() => void) | undefined

  protected override createNode(...given: Parameters<Button['createNode']>): HTMLElement {
    const node = super.createNode(...given)
    node.addEventListener('click', () => {
      if (!this.client.mainFrame.isClickPrevented()) this.ask()
    })
    return node
  }

  override updateElement(props: PropertySet): void {
    for (const name of NAMES) {
      if (name in props) this.offer[name] = props[name]
      delete props[name]
    }
    super.updateElement(props)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.leave?.()
    super.close(firstLevel, triggerAnimation)
  }

  private ask(): void {
    if (this.leave) return
    const { key, logo, title, text, email } = this.offer
    const pay = create('button', 'alert-button', this.payLabel())
    const card = new PanelCard({ id: `${this.id}-card` }, this, this.view)
    card.onChange = () => (pay.disabled = !card.token)
    card.build({ id: card.id, apiKey: key, rows: 2 })
    card.onChange()
    const content = create(
      'div',
      'payment-panel',
      ...(logo ? [Object.assign(create('img'), { src: plainText(logo), alt: '' })] : []),
      ...(title ? [create('h3', '', plainText(title))] : []),
      ...(text ? [create('p', '', plainText(text))] : []),
      card.domObj,
      pay,
    )
    const leave = (): void => {
      this.leave = undefined
      panel.close(() => card.close())
    }
    const label = plainText(title ?? '') || this.domObj.textContent
    const panel = new Panel(this.client, { field: this.domObj, content, label, dismiss: leave })
    this.leave = leave
    pay.addEventListener('click', () => {
      if (!card.token) return
      this.sendEvent('onPay', { ...card.token, ...(email ? { email } : {}) })
      leave()
    })
  }

  private payLabel(): string {
    const { amount, currency, panelLabel } = this.offer
    const style = { style: 'currency', currency: plainText(currency || 'EUR') } as const
    const format = new Intl.NumberFormat(navigator.language, style)
    // Some currencies have no cents.
    const { maximumFractionDigits: digits = 2 } = format.resolvedOptions()
    const sum = amount ? format.format(Number(amount) / 10 ** digits) : ''
    const label = plainText(panelLabel || ownWords(PAY))
    return (label.includes(AMOUNT) ? label.replace(AMOUNT, sum) : `${label} ${sum}`).trim()
  }
}

/** The application side doesn't know these fields. Only the panel hears of them. */
class PanelCard extends CardInput {
  onChange: () => void = () => undefined

  protected override tell(): void {
    this.onChange()
  }
}
