// The frame around all pages: a bar with a button for each page, and the chosen page.

import { plainText } from '../../../common/texts'
import { box, plainButton, screenOf } from '../../../runtime'
import type { View } from '../../../runtime'

const pageNames = [
  'Welcome',
  'Basket',
  'Shops',
  'Pocket',
  'People',
  'Rewards',
  'Fields',
  'Scripts',
  'Services',
  'Counter',
  'Telephone',
] as const

export class Shell extends screenOf('Shell', {
  frame: box({
    className: 'frame',
    children: {
      bar: box({
        tag: 'header',
        className: 'bar',
        children: {
          brand: box({ className: 'brand', text: 'La Bottega' }),
          version: plainButton({ className: 'version', debouncingTimeout: 0 }),
          pages: box({
            tag: 'nav',
            className: 'pages',
            children: {
              Welcome: plainButton({ text: 'Benvenuto' }),
              Basket: plainButton({ text: 'Spesa' }),
              Shops: plainButton({ text: 'Negozi' }),
              Pocket: plainButton({ text: 'Tasca' }),
              People: plainButton({ text: 'Rubrica' }),
              Rewards: plainButton({ text: 'Premi' }),
              Fields: plainButton({ text: 'Consegna' }),
              Scripts: plainButton({ text: 'Script' }),
              Services: plainButton({ text: 'Servizi' }),
              Counter: plainButton({ text: 'Banco' }),
              Telephone: plainButton({ text: 'Telefono' }),
            },
          }),
        },
      }),
      place: box({ tag: 'main', className: 'place' }),
    },
  }),
}) {
  private page: View | null = null

  override onBuild(): void {
    const { version, pages } = this.frame.bar
    version.innerText = plainText(this.app.application.info.buildName ?? 'La Bottega')
    version.onClick = () => this.app.feedback.newFeedback({ screenshot: { checked: true } })
    for (const name of pageNames) pages[name].onClick = () => this.open(name)
    // Only a phone has a cloud behind it.
    pages.Shops.visible =
      pages.Services.visible =
      pages.Counter.visible =
      pages.Telephone.visible =
        this.app.sync?.isClientProxy() ?? false
    pages.Pocket.visible = pages.Shops.visible && this.app.runsLocally()
    // Its rows never leave the phone.
    pages.Rewards.visible = this.app.runsLocally()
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
