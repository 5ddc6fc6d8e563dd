// The bar of a screen that leads one step back.

import { header, navBar, title } from '../../../runtime'

export const topBar = (text: string) =>
  header({
    children: {
      navbar: navBar({
        backButton: true,
        backButtonText: '<',
        noBorderBottom: true,
        children: { title: title({ text }) },
      }),
    },
  })
