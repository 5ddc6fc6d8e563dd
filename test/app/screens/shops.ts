// The cloud's shops. The list loads its pages while the user scrolls. Somebody who has signed in for a town can rename
// its shops.

import { claimIdentity, launcherOf } from '../../../app/session/cloudChannel'
import { box, Collection, dataMapLists, plainButton, plainInput, screenOf } from '../../../runtime'
import { Bottega } from '../bottega'

const PAGE = 20

export class Shops extends screenOf('Shops', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'Negozi' }),
      login: box({
        className: 'line',
        children: {
          code: plainInput({
            type: 'text',
            autocomplete: 'off',
            title: 'Nome utente',
            '&placeholder': { t: 'Nome utente' },
          }),
          password: plainInput({
            type: 'password',
            title: 'Parola segreta',
            '&placeholder': { t: 'Parola segreta' },
          }),
          enter: plainButton({ cmdKey: 'ENTER', text: 'Entra' }),
        },
      }),
      hint: box({
        tag: 'p',
        className: 'hint',
        text: 'Chi è della città può rinominare i suoi negozi.',
      }),
      current: box({
        className: 'line',
        children: {
          title: plainInput({ type: 'text', title: 'Nome del negozio scelto' }),
          save: plainButton({ className: 'main', text: 'Salva' }),
        },
      }),
      answer: box({ tag: 'p', className: 'answer' }),
      list: box({
        tag: 'ul',
        className: 'list',
        children: {
          row: box({
            tag: 'li',
            children: {
              title: plainButton({ className: 'text' }),
              sign: box({ tag: 'span', className: 'sign' }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private shops!: Collection<Bottega>

  override onBuild(): void {
    const { list, current, login } = this.card
    const shops = new Collection<Bottega>(this, {
      name: 'shops',
      pageSize: PAGE,
      dataPageSize: PAGE,
      dataPagingMode: dataMapLists.dataPagingModes.keyset,
      orderBy: 'Nome',
    })
    this.shops = this.addPart(shops)
    shops.setRowClass(Bottega)
    shops.onBind = () => {
      shops.template = list.row
      shops.linkElementToColumn('Nome', list.row.title)
      shops.linkElementToColumn('NomeBreve', list.row.sign)
      shops.linkElementToColumn('Nome', current.title)
    }
    shops.onRowComposition = (row, element: typeof list.row) => {
      element.title.onClick = () => (shops.position = row.position)
    }
    current.save.onClick = () => this.save()
    login.enter.onClick = () => this.enter()
  }

  override async onLoad(): Promise<void> {
    await this.shops.load()
  }

  private async enter(): Promise<void> {
    const { login, answer } = this.card
    const [username, password] = [login.code, login.password].map(({ value }) => String(value ?? '').trim())
    const loginKey = await Bottega.entra(this.app, username!, password!)
    if (loginKey) claimIdentity(this.app, { launcher: launcherOf(this.app), username, loginKey })
    answer.innerText = loginKey ? 'Benvenuto! Ora puoi salvare.' : 'Il nome o la parola non vanno bene.'
  }

  private async save(): Promise<void> {
    const shop = this.shops.row
    if (!shop) return
    const { answer } = this.card
    answer.innerText = 'Un momento…'
    const isSaved = await shop.save()
    answer.innerText = isSaved ? `Salvato: ${shop.Nome}` : shop.getError('Nome') || shop.rowError || ''
  }
}
