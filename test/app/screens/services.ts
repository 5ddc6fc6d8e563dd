// A button for each service of the cloud, and what it has made.

import { box, image, link, plainButton, screenOf, toError } from '../../../runtime'
import { CloudServices } from '../data/services'

const NAMES = ['receipt', 'photo', 'code', 'message', 'document', 'mail', 'stock', 'diary'] as const

export class Services extends screenOf('Services', {
  card: box({
    tag: 'section',
    className: 'card wide',
    children: {
      heading: box({ tag: 'h1', text: 'Che cosa sa fare il cloud' }),
      buttons: box({
        className: 'services',
        children: {
          receipt: plainButton({ text: 'Stampa lo scontrino' }),
          photo: plainButton({ text: 'Rimpicciolisci la foto' }),
          code: plainButton({ text: 'Fai un codice QR' }),
          message: plainButton({ text: 'Parla alla cucina' }),
          document: plainButton({ text: 'Compila un documento' }),
          mail: plainButton({ text: 'Rispondi alla posta' }),
          stock: plainButton({ text: 'Guarda in magazzino' }),
          diary: plainButton({ text: 'Scrivi nel diario' }),
        },
      }),
      outcome: box({ tag: 'p' }),
      file: link({ text: 'Apri', target: '_blank', visible: false }),
      picture: image({ visible: false }),
    },
  }),
}) {
  override onBuild(): void {
    for (const name of NAMES) this.card.buttons[name].onClick = () => this.run(name)
  }

  private async run(name: (typeof NAMES)[number]): Promise<void> {
    const { outcome, file, picture } = this.card
    file.visible = picture.visible = false
    outcome.innerText = 'Un momento…'
    try {
      const result = await CloudServices[name](this.app)
      outcome.innerText = result.text
      if (result.address) Object.assign(file, { href: result.address, visible: true })
      if (result.picture) Object.assign(picture, { src: result.picture, visible: true })
    } catch (error) {
      outcome.innerText = toError(error).message
    }
  }
}
