// Somebody calls a shop, and they see each other. Each has a phone of his own.

import { box, plainButton, screenOf, toError } from '../../../runtime'
import { call } from '../../../runtime/view/sets/calls'
import { Calls } from '../data/calls'
import { Shop } from '../data/shops'
import { identityOf } from '../identity'
import { letSignIn, signInLine } from './signIn'

const FAILURES: Readonly<Record<string, string>> = {
  'Nobody has answered': 'Nessuno risponde',
  'Called too often': 'Hai chiamato troppe volte: riprova tra qualche minuto',
  'Error on audio/video access': 'Serve il permesso per fotocamera e microfono',
}

export class Telephone extends screenOf('Telephone', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'Telefono' }),
      signIn: signInLine(),
      answer: box({ tag: 'p', className: 'answer' }),
      call: call({ className: 'call talk quiet' }),
      buttons: box({
        className: 'line',
        children: {
          take: plainButton({ className: 'main', text: 'Rispondi', visible: false }),
          end: plainButton({ text: 'Riaggancia', visible: false }),
        },
      }),
      shops: box({
        tag: 'ul',
        className: 'list',
        children: {
          shop: box({
            tag: 'li',
            children: {
              title: plainButton({ className: 'text' }),
              serve: plainButton({ text: 'Rispondo io' }),
            },
          }),
        },
      }),
    },
  }),
}) {
  /** The one for which the user answers. */
  private ownShop: Shop | undefined

  override onBuild(): void {
    const { call, buttons, shops } = this.card
    shops.removeChild(shops.shop)
    letSignIn(this.app, this.card, () => this.showShops())
    call.onIncomingCall = () => this.tell('Un cliente ti chiama', { isRinging: true })
    call.onStartCall = () => this.tell('In linea', { isTalking: true })
    call.onEndCall = () => this.tell('La chiamata è finita')
    call.onError = (text) => this.tell(FAILURES[text] ?? text)
    // Also while he talks.
    call.onPassEnd = () => this.renewPass()
    buttons.take.onClick = () => {
      buttons.take.visible = false
      call.startCall()
    }
    buttons.end.onClick = () => {
      call.endCall()
      this.tell('La chiamata è finita')
    }
  }

  override async onLoad(): Promise<void> {
    if (identityOf(this.app).login) await this.showShops()
  }

  private tell(text: string, { isRinging = false, isTalking = false } = {}): void {
    const { answer, buttons, call, shops } = this.card
    answer.innerText = text
    call.toggleClass('quiet', !isTalking)
    buttons.take.visible = isRinging
    buttons.end.visible = isRinging || isTalking
    shops.visible = !isRinging && !isTalking
  }

  private async showShops(): Promise<void> {
    const { shops, signIn } = this.card
    signIn.visible = false
    for (const shop of await Shop.loadCollection(this.app, {}, { orderBy: 'title' })) {
      const row = shops.shop.clone()
      row.title.innerText = shop.title ?? ''
      row.title.onClick = () => this.sayIfItFails(this.call(shop))
      row.serve.onClick = () => this.sayIfItFails(this.serve(shop))
      shops.appendChild(row)
    }
    this.tell('Chi vuoi chiamare?')
  }

  /** The network may be gone, or the cloud may not know him any more. */
  private async sayIfItFails(work: Promise<void>): Promise<void> {
    try {
      await work
    } catch (error) {
      this.tell(toError(error).message)
    }
  }

  private async call({ id, title }: Shop): Promise<void> {
    const { call } = this.card
    Object.assign(call, { pass: await Calls.call(this.app, id!), peerId: id })
    call.startCall()
    this.tell(`Chiamo ${title}…`, { isTalking: true })
  }

  private async serve(shop: Shop): Promise<void> {
    this.ownShop = shop
    const isAllowed = await this.renewPass()
    this.tell(isAllowed ? `${shop.title}: i clienti ti possono chiamare` : 'Non è un negozio della tua città')
  }

  private async renewPass(): Promise<boolean> {
    const pass = this.ownShop && (await Calls.answer(this.app, this.ownShop.id!))
    if (pass) this.card.call.pass = pass
    return Boolean(pass)
  }
}
