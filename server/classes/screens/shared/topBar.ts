// The bars of screens that lead one step back, and of those that lie over another and are closed.

import { button, buttons, header, navBar, title } from '../../../runtime'
import { cartButton } from './cartButton'

export const BACK = { backButton: true, backButtonText: '<', noBorderBottom: true } as const

export const topBar = (text: string) =>
  header({ children: { navbar: navBar({ ...BACK, children: { title: title({ text }) } }) } })

/** With the way to the cart. Without a text the screen gives the title itself. */
export const cartBar = (text?: string) =>
  header({
    children: {
      navbar: navBar({
        ...BACK,
        children: {
          title: title(text === undefined ? {} : { text }),
          buttons: buttons({ children: { cart: cartButton() } }),
        },
      }),
    },
  })

export const closeBar = (text: string) =>
  header({
    children: {
      navbar: navBar({
        noBorderBottom: true,
        children: {
          title: title({ text }),
          buttons: buttons({ children: { btnClose: button({ icon: 'close', title: 'Chiudi' }) } }),
        },
      }),
    },
  })
