// A dialog that changes the text of one row.

import type { OpenOptions } from '../../../server/view/description'
import type { ScreenDesign } from '../../../server/view/screen'
import { screen } from '../../../server/view/screen'

const design = {
  name: 'ItemDialog',
  elements: [
    {
      name: 'box',
      class: 'Container',
      className: 'dialog',
      children: [
        { name: 'heading', class: 'Container', tag: 'h2', '&innerText': { t: 'Cambia articolo' } },
        { name: 'article', class: 'Input', type: 'text', autoFocus: true, title: 'Nuovo articolo' },
        {
          name: 'buttons',
          class: 'Container',
          className: 'line',
          children: [
            { name: 'cancel', class: 'Button', cmdKey: 'ESC', '&innerText': { t: 'Annulla' } },
            {
              name: 'save',
              class: 'Button',
              className: 'main',
              cmdKey: 'ENTER',
              '&innerText': { t: 'Salva' },
            },
          ],
        },
      ],
    },
  ],
} as const satisfies ScreenDesign

export class ItemDialog extends screen(design) {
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
