// The cloud's shops. The list loads its pages while the user scrolls. Somebody who has signed in for a town can rename
// its shops.

import { box, Collection, dataMapLists, plainButton, screenOf } from '../../../runtime'
import { Shop } from '../data/shops'
import { chosenShop, saveShop } from './renaming'
import { letSignIn, signInLine } from './signIn'

const PAGE = 20

export class Shops extends screenOf('Shops', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'Negozi' }),
      signIn: signInLine(),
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
  private shops!: Collection<Shop>

  override onBuild(): void {
    const { list, current } = this.card
    const shops = new Collection<Shop>(this, {
      name: 'shops',
      pageSize: PAGE,
      dataPageSize: PAGE,
      dataPagingMode: dataMapLists.dataPagingModes.keyset,
      orderBy: 'title',
    })
    this.shops = this.addPart(shops)
    shops.setRowClass(Shop)
    shops.onBind = () => {
      shops.template = list.row
      shops.linkElementToColumn('title', list.row.title)
      shops.linkElementToColumn('sign', list.row.sign)
      shops.linkElementToColumn('title', current.title)
    }
    shops.onRowComposition = (row, element: typeof list.row) => {
      element.title.onClick = () => (shops.position = row.position)
    }
    current.save.onClick = () => this.save()
    letSignIn(this.app, this.card)
  }

  override async onLoad(): Promise<void> {
    await this.shops.load()
  }

  private async save(): Promise<void> {
    const shop = this.shops.row
    if (shop) await saveShop(shop, this.card.answer)
  }
}
