// The place where somebody types a card. The fields belong to the card service, and this page can't read them. It only
// gets a token for the complete card.

import type {
  ConfirmCardPaymentData,
  ConfirmCardSetupData,
  Stripe,
  StripeCardElement,
  StripeCardNumberElement,
  StripeElementStyle,
  StripeElements,
} from '@stripe/stripe-js'
import { plainText } from '../../../common/texts'
import { nextTurn } from '../../../common/turns'
import { Element, declareCommands, declareProperties, elementCommands } from '../../widget'
import type { PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { channelsOf } from '../kit/shownColour'
import {
  accountKey,
  answerWith,
  completePayment,
  completeSetup,
  openCards,
  UNHEARD,
  unreachable,
} from './cards'

export interface CardInputOptions {
  style?: StripeElementStyle
  classes?: object
  cardNumberPlaceholder?: string
  cardExpiryPlaceholder?: string
  cardCvcPlaceholder?: string
}

type FieldType = 'card' | 'cardNumber' | 'cardExpiry' | 'cardCvc'

/** The functions of the service's fields that are used here. All kinds of fields have them. */
interface Field {
  mount(node: HTMLElement): void
  update(options: object): void
  clear(): void
  focus(): void
  destroy(): void
  on(event: 'change', listener: (change: FieldChange) => void): unknown
}

interface FieldChange {
  complete: boolean
  error?: { message: string } | undefined
}

/** The fields for each number of rows. */
const LAYOUTS: ReadonlyMap<unknown, readonly (readonly FieldType[])[]> = new Map([
  [1, [['card']]],
  [2, [['cardNumber'], ['cardExpiry', 'cardCvc']]],
  [3, [['cardNumber'], ['cardExpiry'], ['cardCvc']]],
])

/** Milliseconds until the service is asked for its fields again. */
const NEXT_TRY = 5000
/** Milliseconds until it is told of a card again that the network has lost. */
const NEXT_TOKEN = 1500
/** Milliseconds after which whoever has typed a whole card reads why he can't go on. */
const PATIENCE = 4000
/** The field fills the height of its box, so that a finger hits it anywhere. */
const LINE_HEIGHT = '42px'

const commands = declareCommands<CardInput>(['clear', 'pay', 'handleCardSetup'], elementCommands)

const properties = declareProperties<CardInput>({
  apiKey: (input, key: unknown) => input.layOut({ apiKey: plainText(key ?? '') }),
  rows: (input, rows: unknown) => {
    if (typeof rows === 'number') input.layOut({ rows: LAYOUTS.has(rows) ? rows : 1 })
  },
  options: (input, options: CardInputOptions | null) => input.refresh({ options: options ?? {} }),
  disabled: (input, isDisabled: unknown) => input.refresh({ isDisabled: isDisabled === true }),
  token: (input, token: object | null) => (input.token = token),
})

export class CardInput extends Element {
  token: object | null = null
  private apiKey = ''
  private rows = 1
  private options: CardInputOptions = {}
  private isDisabled = false
  private stripe: Stripe | undefined
  private readonly fields = new Map<FieldType, Field>()
  /** The error of each field, in the order of the fields. */
  private readonly errors = new Map<FieldType, string | undefined>()
  /** Why the service takes no card with these numbers. */
  private refusal = ''
  private readonly unfilled = new Set<FieldType>()
  /** Counts the changes. A token only belongs to the card from which it was made. */
  private edits = 0
  private isBuilding = false
  private readonly errorBox = create('div', 'stripe-input-error')

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  override get isSecret(): boolean {
    return true
  }

  protected override createNode(): HTMLElement {
    this.errorBox.role = 'alert'
    this.layOut({})
    return create('div', 'stripe-input', this.errorBox)
  }

  protected override get ownEvents(): readonly string[] {
    return ['onChange']
  }

  override setError(message: string | undefined, fromServer?: boolean): void {
    super.setError(message, fromServer)
    this.errorBox.textContent = message ?? ''
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    for (const field of this.fields.values()) field.destroy()
    this.fields.clear()
    super.close(firstLevel, triggerAnimation)
  }

  /** Makes new and empty fields, once for all changes of a turn. */
  layOut(change: { apiKey?: string; rows?: number }): void {
    const isSame = Object.entries(change).every(([name, value]) => Reflect.get(this, name) === value)
    Object.assign(this, change)
    if (this.isBuilding || (isSame && this.fields.size > 0)) return
    this.isBuilding = true
    nextTurn(() => {
      this.isBuilding = false
      this.mount().catch((error: unknown) => {
        console.error('The fields for a card are not there:', error)
        // Whoever asks later why the order was given up finds it in the trace.
        if (this.errorMessage !== unreachable()) {
          const content = { error: { message: unreachable() } }
          this.client.mainFrame.sendEvents([{ id: 'onUpdateElementError', content }])
        }
        this.setError(unreachable())
        setTimeout(() => this.layOut({}), NEXT_TRY)
      })
    })
  }

  /** Changes the present fields without replacing them. */
  refresh(change: { options?: CardInputOptions; isDisabled?: boolean }): void {
    Object.assign(this, change)
    for (const [type, field] of this.fields) field.update(this.settingsOf(type))
  }

  clear(): void {
    for (const [type, field] of this.fields) {
      field.clear()
      this.unfilled.add(type)
    }
  }

  pay(clientSecret: string, data: ConfirmCardPaymentData | null | undefined, cbId: unknown): void {
    answerWith(this, cbId, async () => {
      const { stripe, card } = this.card()
      return completePayment(stripe, clientSecret, { payment_method: { card }, ...data })
    })
  }

  handleCardSetup(clientSecret: string, data: ConfirmCardSetupData | null | undefined, cbId: unknown): void {
    answerWith(this, cbId, async () => {
      const { stripe, card } = this.card()
      return completeSetup(stripe, clientSecret, { payment_method: { card }, ...data })
    })
  }

  private async mount(): Promise<void> {
    const { apiKey, rows } = this
    const key = accountKey(this.client, apiKey)
    if (!key || !this.domObj.isConnected) return
    const stripe = await openCards(this.client, key)
    // The key or the number of rows may have changed meanwhile.
    if (apiKey !== this.apiKey || rows !== this.rows || !this.domObj.isConnected) return
    for (const field of this.fields.values()) field.destroy()
    this.fields.clear()
    this.unfilled.clear()
    this.errors.clear()
    this.stripe = stripe
    const elements = stripe.elements()
    const lines = LAYOUTS.get(rows)!.map((types, at) => {
      const containers = types.map((type) => this.mountField(elements, type))
      const words = `stripe-input-row${at + 1}${types.length > 1 ? ' stripeInput-half-half' : ''}`
      return create('div', words, ...containers)
    })
    if (this.errorMessage === unreachable()) this.setError(undefined)
    this.domObj.replaceChildren(...lines, this.errorBox)
    for (const [type, field] of this.fields) field.mount(this.domObj.querySelector(`.stripe-${type}`)!)
  }

  private mountField(elements: StripeElements, type: FieldType): HTMLElement {
    // The library has one type for each kind of field, and the compiler can't choose among them here.
    const field = elements.create(type as 'card', this.settingsOf(type)) as unknown as Field
    this.fields.set(type, field)
    this.unfilled.add(type)
    this.errors.set(type, undefined)
    field.on('change', (change) => this.onType(type, change))
    const box = create('div', `stripe-field stripe-${type}`)
    box.addEventListener('click', () => field.focus())
    return box
  }

  /** The service's frame can't see the page's styles. So it gets those of the text around it. */
  private settingsOf(type: FieldType): object {
    const { options, isDisabled } = this
    const { color: mixed, fontFamily } = getComputedStyle(this.domObj)
    const channels = channelsOf(mixed).join(', ')
    const [color, quiet] = [`rgb(${channels})`, `rgba(${channels}, 0.7)`]
    const text = { color, iconColor: color, fontFamily, fontSize: '16px', lineHeight: LINE_HEIGHT }
    const base = { ...text, '::placeholder': { color: quiet } }
    const placeholder = Reflect.get(options, `${type}Placeholder`) as string | undefined
    return {
      style: options.style ?? { base, invalid: { color, iconColor: color } },
      disabled: isDisabled,
      ...(options.classes && { classes: options.classes }),
      ...(placeholder && { placeholder }),
      ...(type === 'card' && { hidePostalCode: true }),
    }
  }

  private onType(type: FieldType, { complete, error }: FieldChange): void {
    this.edits++
    this.refusal = ''
    this.errors.set(type, error?.message)
    if (complete) this.unfilled.delete(type)
    else this.unfilled.add(type)
    if (this.unfilled.size > 0) this.report(null)
    else this.askForToken()
  }

  private askForToken(): void {
    this.makeToken().catch((failure: unknown) => this.refuse(failure))
  }

  /** In a lift this takes until the network is back. Nobody need type his card again for that. */
  private async makeToken(): Promise<void> {
    const { edits } = this
    const isCurrent = (): boolean => edits === this.edits && this.domObj.isConnected
    const { stripe, card } = this.card()
    const silence = setTimeout(() => isCurrent() && this.refuse(unreachable()), PATIENCE)
    const result = await stripe
      .createPaymentMethod({ type: 'card', card })
      .finally(() => clearTimeout(silence))
    if (!isCurrent()) return
    this.refusal = ''
    if (result.error) this.refuse(result.error)
    else this.report(JSON.parse(JSON.stringify(result)) as object)
    if (result.error?.type === UNHEARD) setTimeout(() => isCurrent() && this.askForToken(), NEXT_TOKEN)
  }

  private refuse(failure: unknown): void {
    this.refusal = plainText((Object(failure) as Partial<Error>).message ?? failure)
    this.report(null)
  }

  private report(token: object | null): void {
    const error = [...this.errors.values(), this.refusal].find(Boolean) ?? ''
    if (token === this.token && error === (this.errorMessage ?? '')) return
    this.token = token
    this.setError(error)
    this.tell()
  }

  protected tell(): void {
    this.client.mainFrame.sendEvents([
      this.changeEvent('errorText', this.errorMessage ?? ''),
      this.changeEvent('token', this.token),
      ...this.eventIfAsked('onChange', {}),
    ])
  }

  /** The service only needs the field with the card's number, and finds the others by itself. */
  private card(): { stripe: Stripe; card: StripeCardElement | StripeCardNumberElement } {
    const field = this.fields.get('card') ?? this.fields.get('cardNumber')
    if (!this.stripe || !field) throw new Error(unreachable())
    return { stripe: this.stripe, card: field as unknown as StripeCardElement }
  }
}
