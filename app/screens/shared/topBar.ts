// The bars at the top of screens. Some have a button to go back, and others one to close the screen.

import { button, buttons, header, navBar, title } from '../../../runtime'
import { cartButton } from './cartButton'

export const BACK = { backButton: true, backButtonText: '<', noBorderBottom: true } as const

export const topBar = (text: string) =>
  header({ children: { navbar: navBar({ ...BACK, children: { title: title({ text }) } }) } })

/** A bar with the button for the cart. Without a text, the screen sets the title itself. */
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

/** It can be pressed while the screen waits, as the arrow of others can. */
export const closeButton = () => button({ icon: 'close', title: 'Chiudi', className: 'close-button' })

export const closeBar = (text: string) =>
  header({
    children: {
      navbar: navBar({
        noBorderBottom: true,
        children: {
          title: title({ text }),
          buttons: buttons({ children: { btnClose: closeButton() } }),
        },
      }),
    },
  })
