// Greets the user by name after a moment, and lets him invite others to the session.

import { box, plainInput, plainButton, screenOf } from '../../../runtime'
import type { SampleSession } from '../session'

export class Welcome extends screenOf('Welcome', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      title: box({ tag: 'h1', text: 'Buongiorno!' }),
      text: box({
        tag: 'p',
        text: 'Questa piccola bottega mostra come vivono le schermate: ogni tocco va all’applicazione, ogni sua risposta torna qui.',
      }),
      form: box({
        className: 'line',
        children: {
          who: plainInput({
            type: 'text',
            autocomplete: 'off',
            '&placeholder': { t: 'Come ti chiami?' },
            title: 'Nome',
          }),
          greet: plainButton({ className: 'main', cmdKey: 'ENTER', text: 'Saluta' }),
        },
      }),
      answer: box({ tag: 'p', className: 'answer' }),
      invite: plainButton({ visible: false, text: 'Invita qualcuno' }),
      show: plainButton({ visible: false, text: 'Fai guardare' }),
      talk: plainButton({ visible: false, text: 'Parla con qualcuno' }),
      link: box({ tag: 'a', className: 'link' }),
    },
  }),
}) {
  override onBuild(): void {
    const { form, invite, show, talk } = this.card
    form.greet.onClick = () => this.greet()
    // A session that runs on the server can be shown by several browsers at once.
    invite.visible = show.visible = talk.visible = !this.app.runsLocally()
    invite.onClick = () => this.invite('rw')
    show.onClick = () => this.invite('ro')
    talk.onClick = () => this.invite('rw', true)
  }

  private invite(guestRole: SampleSession['guestRole'], isCalling = false): void {
    const { link } = this.card
    Object.assign(this.app as SampleSession, { guestRole, isCalling })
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
