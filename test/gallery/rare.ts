/*
 * Shows tabs, and list items that uncover buttons when swiped. Once the page has had a moment to
 * appear, one of the two items is opened by code, so that both states can be seen together.
 */
import { content, item, label, list, screenOf, swipe, tab, tabs, text } from '../../runtime'
import { samplePage } from './sample'

/**
 * Both items share this one array. The codes 1 and 2 go on with 3 on the left side, so each
 * command of an item has a code of its own.
 */
const options = [
  { icon: 'create', label: 'Modifica', code: 1, style: 'primary' },
  { icon: 'trash', label: 'Elimina', code: 2, style: 'danger default' },
]

const sliding = (name: string) =>
  item({
    children: {
      label: label({ text: name }),
      right: swipe({ commands: options }),
      left: swipe({
        side: 'left',
        commands: [{ icon: 'star', label: 'Preferito', code: 3, style: 'secondary' }],
      }),
    },
  })

export class Tabs extends screenOf('Tabs', {
  page: samplePage('Schede e voci che scorrono', {
    tabs: tabs({
      layout: 'icon-top',
      style: { height: '100%' },
      children: {
        shops: tab({
          title: 'Negozi',
          icon: 'basket',
          children: {
            content: content({
              children: {
                list: list({ children: { open: sliding('Voce aperta'), closed: sliding('Voce chiusa') } }),
              },
            }),
          },
        }),
        orders: tab({
          title: 'Ordini',
          icon: 'list',
          badge: '3',
          children: { page: samplePage('Ordini', { text: text({ text: 'Un ordine' }) }) },
        }),
        account: tab({ title: 'Profilo', icon: 'person', disabled: true }),
      },
    }),
  }),
}) {
  override async onLoad(): Promise<void> {
    // The pause gives the tab and its list time to be drawn before the swipe is opened.
    await this.app.sleep(50)
    this.page.samples.tabs.shops.content.list.open.right.show(true)
  }
}
