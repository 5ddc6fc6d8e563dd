// A customer calls a shop, and they see each other. Each has a phone of his own.

import { box, plainButton, screenOf } from '../../../runtime'
import { call } from '../../../runtime/view/sets/calls'
import { Bottega } from '../bottega'
import { Telefono } from '../telefono'
import { enter, loginLine } from './renaming'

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
      login: loginLine(),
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
        children: { shop: box({ tag: 'li', children: { title: plainButton({ className: 'text' }) } }) },
      }),
    },
  }),
}) {
  private isMerchant = false

  override onBuild(): void {
    const { call, buttons, login, shops } = this.card
    shops.removeChild(shops.shop)
    login.enter.onClick = () => this.enter()
    call.onIncomingCall = () => this.tell('Un cliente ti chiama', { isRinging: true })
    call.onStartCall = () => this.tell('In linea', { isTalking: true })
    call.onEndCall = () => this.tell('La chiamata è finita')
    call.onError = (text) => this.tell(FAILURES[text] ?? text)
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
    await this.answerForShop()
  }

  private tell(text: string, { isRinging = false, isTalking = false } = {}): void {
    const { answer, buttons, call, shops } = this.card
    answer.innerText = text
    call.toggleClass('quiet', !isTalking)
    buttons.take.visible = isRinging
    buttons.end.visible = isRinging || isTalking
    shops.visible = !isRinging && !isTalking
  }

  private async enter(): Promise<void> {
    if (!(await enter(this.app, this.card))) return
    this.card.login.visible = false
    await this.answerForShop()
    if (!this.isMerchant) await this.showShops()
  }

  private async answerForShop(): Promise<void> {
    await this.renewPass()
    if (this.isMerchant) this.tell('I clienti ti possono chiamare')
  }

  /** Also while he talks. */
  private async renewPass(): Promise<void> {
    const pass = await Telefono.rispondi(this.app)
    this.isMerchant = pass !== null
    if (pass !== null) this.card.call.pass = pass
  }

  private async showShops(): Promise<void> {
    const { shops } = this.card
    for (const { Codice, Nome } of await Bottega.loadCollection(this.app, {}, { orderBy: 'Nome' })) {
      const row = shops.shop.clone()
      row.title.innerText = Nome ?? ''
      row.title.onClick = () => this.call(Codice!, Nome!)
      shops.appendChild(row)
    }
    this.tell('Chi vuoi chiamare?')
  }

  private async call(shop: string, name: string): Promise<void> {
    const { call } = this.card
    Object.assign(call, { pass: await Telefono.chiama(this.app, shop), peerId: shop })
    call.startCall()
    this.tell(`Chiamo ${name}…`, { isTalking: true })
  }
}
