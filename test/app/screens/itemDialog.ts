// A dialog that changes the text of one row.

import { box, plainButton, plainInput, screenOf } from '../../../runtime'
import type { OpenOptions } from '../../../runtime'

export class ItemDialog extends screenOf('ItemDialog', {
  box: box({
    className: 'dialog',
    children: {
      heading: box({ tag: 'h2', text: 'Cambia articolo' }),
      article: plainInput({ type: 'text', autoFocus: true, title: 'Nuovo articolo' }),
      buttons: box({
        className: 'line',
        children: {
          cancel: plainButton({ cmdKey: 'ESC', text: 'Annulla' }),
          save: plainButton({ className: 'main', cmdKey: 'ENTER', text: 'Salva' }),
        },
      }),
    },
  }),
}) {
  onSaved?: (article: string) => void

  override onBuild(): void {
    const { buttons } = this.box
    buttons.cancel.onClick = () => this.close()
    buttons.save.onClick = () => this.save()
  }

  override onLoad(options: OpenOptions): void {
    this.box.article.value = String(options['article'])
  }

  private async save(): Promise<void> {
    this.onSaved?.(String(this.box.article.value ?? ''))
    await this.close('saved')
  }
}
