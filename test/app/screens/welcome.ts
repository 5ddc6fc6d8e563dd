// Greets by name, after thinking about it for a moment, and invites others to look on.

import type { ScreenDesign } from '../../../server/view/screen'
import { screen } from '../../../server/view/screen'

const design = {
  name: 'Welcome',
  elements: [
    {
      name: 'card',
      class: 'Container',
      tag: 'section',
      className: 'card',
      children: [
        { name: 'title', class: 'Container', tag: 'h1', '&innerText': { t: 'Buongiorno!' } },
        {
          name: 'text',
          class: 'Container',
          tag: 'p',
          '&innerText': {
            t: 'Questa piccola bottega mostra come vivono le schermate: ogni tocco va all’applicazione, ogni sua risposta torna qui.',
          },
        },
        {
          name: 'form',
          class: 'Container',
          className: 'line',
          children: [
            {
              name: 'who',
              class: 'Input',
              type: 'text',
              autocomplete: 'off',
              '&placeholder': { t: 'Come ti chiami?' },
              title: 'Nome',
            },
            {
              name: 'greet',
              class: 'Button',
              className: 'main',
              cmdKey: 'ENTER',
              '&innerText': { t: 'Saluta' },
            },
          ],
        },
        { name: 'answer', class: 'Container', tag: 'p', className: 'answer' },
        { name: 'invite', class: 'Button', visible: false, '&innerText': { t: 'Invita qualcuno' } },
        { name: 'link', class: 'Container', tag: 'a', className: 'link' },
      ],
    },
  ],
} as const satisfies ScreenDesign

export class Welcome extends screen(design) {
  override onBuild(): void {
    const { form, invite } = this.card
    form.greet.onClick = () => this.greet()
    // A session that runs on the server can be shown by several browsers at once.
    invite.visible = !this.app.runsLocally()
    invite.onClick = () => this.invite()
  }

  private invite(): void {
    const { link } = this.card
    const address = this.app.requestConnectionUrl()
    link.innerText = address
    link.set('href', address)
  }

  private async greet(): Promise<void> {
    const { form, answer } = this.card
    answer.innerText = 'Un momento…'
    await this.app.sleep(300)
    const name = String(form.who.value ?? '').trim()
    answer.innerText = name
      ? `Piacere, ${name}. Che cosa ti portiamo oggi?`
      : 'Piacere! Che cosa ti portiamo oggi?'
  }
}
