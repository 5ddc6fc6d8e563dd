// The frame around all pages: a bar with one button for each, and the place where the chosen one stands.

import type { ScreenDesign } from '../../../server/view/screen'
import { screen } from '../../../server/view/screen'
import type { View } from '../../../server/view/view'

const design = {
  name: 'Shell',
  elements: [
    {
      name: 'frame',
      class: 'Container',
      className: 'frame',
      children: [
        {
          name: 'bar',
          class: 'Container',
          tag: 'header',
          className: 'bar',
          children: [
            { name: 'brand', class: 'Container', className: 'brand', '&innerText': { t: 'La Bottega' } },
            {
              name: 'pages',
              class: 'Container',
              tag: 'nav',
              className: 'pages',
              children: [
                { name: 'Welcome', class: 'Button', '&innerText': { t: 'Benvenuto' } },
                { name: 'Basket', class: 'Button', '&innerText': { t: 'Spesa' } },
                { name: 'Shops', class: 'Button', '&innerText': { t: 'Negozi' } },
                { name: 'Rewards', class: 'Button', '&innerText': { t: 'Premi' } },
                { name: 'Fields', class: 'Button', '&innerText': { t: 'Consegna' } },
                { name: 'Scripts', class: 'Button', '&innerText': { t: 'Script' } },
              ],
            },
          ],
        },
        { name: 'place', class: 'Container', tag: 'main', className: 'place' },
      ],
    },
  ],
} as const satisfies ScreenDesign

const pageNames = ['Welcome', 'Basket', 'Shops', 'Rewards', 'Fields', 'Scripts'] as const

export class Shell extends screen(design) {
  private page: View | null = null

  override onBuild(): void {
    const { pages } = this.frame.bar
    for (const name of pageNames) pages[name].onClick = () => this.open(name)
    // Only a phone has a cloud behind it.
    pages.Shops.visible = this.app.sync?.isClientProxy() ?? false
  }

  override onLoad(): void {
    this.open('Welcome')
  }

  private open(page: (typeof pageNames)[number]): void {
    const { bar, place } = this.frame
    if (this.page) place.removeChild(this.page)
    this.page = this.app.createView({ name: 'page', class: page })
    place.appendChild(this.page, this.page.requirements)
    for (const name of pageNames) bar.pages[name].toggleClass('here', name === page)
  }
}
