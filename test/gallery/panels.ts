/*
 * Shows panels, menus and combos from several widget sets on a single page. Nearly all of it is
 * design; the one piece of behaviour is a button that opens the menu list.
 */
import { box, item, label, screenOf } from '../../runtime'
import { combo, swipeMenu } from '../../runtime/view/sets/combos'
import { appBanner, menuItem, menuList, splitView } from '../../runtime/view/sets/panels'
import { bootstrap } from '../../runtime/view/sets/bootstrap'
import { samplePage } from './sample'

/**
 * The combo's `value` refers to the `v` of an entry, not to its place in the list: 1 stands for
 * 'Pizzeria Sole'. The button comes from `bootstrap` and is written with that prefix, while `box`,
 * `item` and `label` are those of the runtime.
 */
export class Panels extends screenOf('Panels', {
  page: samplePage('Pannelli', {
    banner: appBanner({
      force: 'android',
      gplayAppId: 'com.example.town',
      title: 'La città a casa',
      price: 'Gratis',
      button: 'Apri',
    }),
    open: bootstrap.button({ label: 'Scegli' }),
    menu: menuList({
      whisker: true,
      children: {
        pizza: menuItem({
          image: 'ion:pizza',
          caption: 'Pizzeria Sole',
          hlpos: 0,
          hllen: 3,
          detail: 'Aperta',
        }),
        gelato: menuItem({ image: 'ion:ice-cream', caption: 'Gelateria Lago', detail: 'Chiusa' }),
      },
    }),
    combo: combo({
      label: 'Negozio',
      value: 1,
      rightImage: 'ion:search',
      list: [
        { v: 1, n: 'Pizzeria Sole', d: 'Aperta', src: 'ion:pizza' },
        { v: 2, n: 'Gelateria Lago', d: 'Chiusa' },
      ],
    }),
    row: item({
      children: {
        text: label({ text: 'Scorri verso sinistra' }),
        menu: swipeMenu({ commands: [{ n: 'Togli', v: 'remove', s: 'danger' }] }),
      },
    }),
    split: splitView({
      leftVisibility: 'always',
      leftWidth: '40%',
      style: { height: '200px', marginTop: '16px' },
      children: { list: box({ text: 'Negozi' }), detail: box({ text: 'Pizzeria Sole' }) },
    }),
  }),
}) {
  override onBuild(): void {
    const { menu, open } = this.page.samples
    // The menu is given the id of the button, not the button itself, and the id is read only at
    // the click.
    open.onClick = () => menu.show(open.id)
  }
}
