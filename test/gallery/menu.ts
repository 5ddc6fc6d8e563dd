/*
 * Lays out a side menu and a page in one split pane. The menu is visible from the start, and once
 * it has been closed, the button on the page brings it back by setting `visible` again.
 */
import {
  box,
  button,
  content,
  header,
  icon,
  image,
  item,
  label,
  list,
  menu,
  page,
  screenOf,
  splitPane,
  title,
  toolbar,
} from '../../runtime'
import { resMap } from '../../app/resMap'

/**
 * Entries differ only in icon and text. None gets a click handler here, so the list shows how a
 * menu looks and leads nowhere.
 */
const entry = (name: string, text: string) =>
  item({
    type: 'button',
    detail: 'none',
    children: { icon: icon({ icon: name }), label: label({ text, className: 'font-weight-semibold' }) },
  })

/**
 * With `when: 'never'` the pane does not split at any width, so the menu has to come and go
 * through `visible`. The `!` after the lookup of the logo only satisfies the compiler: if `resMap`
 * lost that key, `src` would be undefined.
 */
export class Menu extends screenOf('Menu', {
  split: splitPane({
    when: 'never',
    children: {
      menu: menu({
        visible: true,
        children: {
          bar: toolbar({
            className: 'bg-transparent',
            children: {
              logo: box({
                className: 'menu-logo',
                children: { image: image({ src: resMap.get('logo-white')!, alt: 'Logo' }) },
              }),
            },
          }),
          content: content({
            children: {
              entries: list({
                noLines: true,
                children: {
                  account: entry('vyk-user', 'Account'),
                  shops: entry('vyk-negozio', 'Categorie commerciali'),
                  contacts: entry('vyk-telefono', 'Contatti'),
                  coupons: entry('vyk-sconto', 'Coupon'),
                  privacy: entry('vyk-lucchetto', 'Privacy e condizioni'),
                },
              }),
            },
          }),
        },
      }),
      page: page({
        children: {
          header: header({ children: { bar: toolbar({ children: { title: title({ text: 'Menu' }) } }) } }),
          content: content({ padding: 'padding', children: { open: button({ label: 'Apri il menu' }) } }),
        },
      }),
    },
  }),
}) {
  override onLoad(): void {
    this.split.page.content.open.onClick = () => (this.split.menu.visible = true)
  }
}
