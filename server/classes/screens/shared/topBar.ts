// The bars of screens that lead one step back.

import { buttons, header, navBar, title } from '../../../runtime'
import { cartButton } from './cartButton'

const BACK = { backButton: true, backButtonText: '<', noBorderBottom: true } as const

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
