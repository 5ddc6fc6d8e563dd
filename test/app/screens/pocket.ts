// Shops that the phone has with it. They can be read and renamed in a lift, and the changes leave when there is a network
// again. What has become of them is said then.

import { box, Collection, dataMapLists, plainButton, screenOf } from '../../../runtime'
import { copiesOf } from '../../../runtime/copies'
import type { Notice } from '../../../runtime/copies'
import { CopiedShop, Kind } from '../data/copies'
import { identityOf, remember } from '../identity'
import { chosenShop, saveShop } from './renaming'
import { letSignIn, signInLine } from './signIn'

const PAGE = 20

export class Pocket extends screenOf('Pocket', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'In tasca' }),
      state: box({ tag: 'p', className: 'hint' }),
      signIn: signInLine(),
      leave: plainButton({ text: 'Esci' }),
      notices: box({
        tag: 'ul',
        className: 'list notices',
        children: {
          row: box({
            tag: 'li',
            children: {
              text: box({ tag: 'p' }),
              again: plainButton({ text: 'Riprova' }),
              heard: plainButton({ text: 'Ho capito' }),
            },
          }),
        },
      }),
      current: chosenShop(),
      answer: box({ tag: 'p', className: 'answer' }),
      list: box({
        tag: 'ul',
        className: 'list',
        children: {
          row: box({
            tag: 'li',
            children: {
              title: plainButton({ className: 'text' }),
              kind: box({ tag: 'span', className: 'sign' }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private shops!: Collection<CopiedShop>
  private chosen: string | null | undefined
  private readonly kinds = new Map<string, string>()

  override onBuild(): void {
    const { list, notices, current, leave } = this.card
    notices.removeChild(notices.row)
    const shops = new Collection<CopiedShop>(this, {
      name: 'shops',
      pageSize: PAGE,
      dataPageSize: PAGE,
      dataPagingMode: dataMapLists.dataPagingModes.keyset,
      orderBy: 'title',
    })
    this.shops = this.addPart(shops)
    shops.setRowClass(CopiedShop)
    shops.onBind = () => {
      shops.template = list.row
      shops.linkElementToColumn('title', list.row.title)
      shops.linkElementToColumn('title', current.title)
    }
    shops.onRowComposition = (row, element: typeof list.row) => {
      element.title.onClick = () => {
        this.chosen = row.id
        shops.position = row.position
      }
      element.kind.innerText = this.kinds.get(row.kind ?? '') ?? ''
    }
    current.save.onClick = () => this.save()
    letSignIn(this.app, this.card, () => this.showSignIn())
    leave.onClick = () => this.leave()
  }

  override async onLoad(): Promise<void> {
    const { sync } = this.app
    copiesOf(this.app).onChange = () => this.renew()
    sync!.onConnectionStatusChange = () => this.tellState()
    this.showSignIn()
    await this.tellState()
    await this.renew()
  }

  override onClosed(): void {
    delete copiesOf(this.app).onChange
    delete this.app.sync!.onConnectionStatusChange
  }

  private async renew(): Promise<void> {
    for (const { id, title } of await Kind.loadCollection(this.app, {})) this.kinds.set(id!, title!)
    await this.renewShops()
    await this.tellState()
    await this.tellNotices()
  }

  /** What somebody has chosen or is typing stays. */
  private async renewShops(): Promise<void> {
    const { shops } = this
    if (shops.isModified()) return
    this.chosen ??= shops.row?.id
    await shops.load({ reload: true })
    const row = shops.rows.find((shop) => shop?.id === this.chosen)
    if (row) shops.position = row.position
  }

  private async tellState(): Promise<void> {
    const { waiting, isComplete } = await copiesOf(this.app).state()
    const isConnected = this.app.sync!.connectionStatus === 'connected'
    this.card.state.innerText = [
      isConnected ? 'In rete.' : 'Senza rete.',
      isComplete ? 'Tutti i negozi sono in tasca.' : 'I negozi stanno arrivando.',
      waiting === 0
        ? ''
        : waiting === 1
          ? 'Una modifica aspetta la rete.'
          : `${waiting} modifiche aspettano la rete.`,
    ]
      .join(' ')
      .trim()
  }

  private async tellNotices(): Promise<void> {
    const copies = copiesOf(this.app)
    const { notices, answer } = this.card
    // The copies may change again meanwhile. What is shown then changes at once, or notices would be there twice.
    const all = await copies.notices()
    while (notices.elements?.[0]) notices.removeChild(notices.elements[0])
    for (const notice of all) {
      const row = notices.row.clone()
      row.text.innerText = textOf(notice)
      const end = async (): Promise<void> => {
        await copies.wasTold(notice.uid)
        await this.tellNotices()
      }
      row.heard.onClick = end
      row.again.visible = notice.refused !== undefined
      row.again.onClick = async () => {
        for (const shop of notice.documents as readonly CopiedShop[])
          if (!(await saveShop(shop, answer))) return
        await end()
      }
      notices.appendChild(row)
    }
  }

  private showSignIn(): void {
    const { signIn, leave } = this.card
    leave.visible = identityOf(this.app).login !== undefined
    signIn.visible = !leave.visible
    signIn.password.value = ''
  }

  private async leave(): Promise<void> {
    const { waiting } = await copiesOf(this.app).state()
    remember(this.app, {})
    this.showSignIn()
    this.card.answer.innerText = waiting > 0 ? 'Arrivederci! Le tue modifiche ti aspettano.' : 'Arrivederci!'
    await this.renew()
  }

  private async save(): Promise<void> {
    const shop = this.shops.row
    if (!shop) return
    await saveShop(shop, this.card.answer)
    await this.tellState()
  }
}

function textOf({ refused, meanwhile, documents }: Notice): string {
  const names = (documents as readonly CopiedShop[]).map(({ title }) => `«${title}»`).join(', ')
  if (refused !== undefined) return `${names} non è stato salvato: ${refused}`
  const others = Object.values(meanwhile).map(({ title }) => `«${String(title)}»`)
  return `Mentre scrivevi ${names}, altri avevano scritto ${others.join(', ')}.`
}
