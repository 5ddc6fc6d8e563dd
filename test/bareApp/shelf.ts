// The only screen, and what its button asks of the cloud.

import { box, defineSchema, documentClass, onCloud, plainButton, screenOf } from '../../runtime'

export class Store extends documentClass(defineSchema({ name: 'Bare.Store', remoteMethods: {} }), {
  fetch: onCloud<[], string>(),
}) {}

export class Shelf extends screenOf('Shelf', {
  page: box({ children: { take: plainButton({ text: 'Take one' }) } }),
}) {
  override onBuild(): void {
    this.page.take.onClick = () => Store.fetch(this.app)
  }
}
