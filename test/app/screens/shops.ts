// The cloud's shops. The list loads its pages while the user scrolls. Somebody who has signed in for a town can rename
// its shops.

import { box, Collection, dataMapLists, plainButton, screenOf } from '../../../runtime'
import { Bottega } from '../bottega'
import { chosenShop, enter, loginLine, saveShop } from './renaming'

const PAGE = 20

export class Shops extends screenOf('Shops', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'Negozi' }),
      login: loginLine(),
      hint: box({
        tag: 'p',
        className: 'hint',
        text: 'Chi è della città può rinominare i suoi negozi.',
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
    login.enter.onClick = () => enter(this.app, this.card)
  }

  override async onLoad(): Promise<void> {
    await this.shops.load()
  }

  private async save(): Promise<void> {
    const shop = this.shops.row
    if (shop) await saveShop(shop, this.card.answer)
  }
}
