// A list to which rows can be added. Each row is a copy of the one in the design, and opens in a dialog.

import { box, plainButton, plainInput, screenOf } from '../../../runtime'
import type { View } from '../../../runtime'
import { ItemDialog } from './itemDialog'

export class Basket extends screenOf('Basket', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'La spesa' }),
      form: box({
        className: 'line',
        children: {
          article: plainInput({
            type: 'text',
            autocomplete: 'off',
            title: 'Articolo',
            '&placeholder': { t: 'Pane, latte, basilico…' },
          }),
          add: plainButton({ className: 'main', cmdKey: 'ENTER', text: 'Aggiungi' }),
        },
      }),
      list: box({
        tag: 'ul',
        className: 'list',
        children: {
          row: box({
            tag: 'li',
            children: {
              text: plainButton({ className: 'text' }),
              drop: plainButton({ className: 'drop', title: 'Togli', innerText: '×' }),
            },
          }),
        },
      }),
      foot: box({
        className: 'line',
        children: {
          count: box({ tag: 'p', className: 'answer' }),
          clear: plainButton({ text: 'Svuota' }),
        },
      }),
    },
  }),
}) {
  private articles = 0

  override onBuild(): void {
    const { form, list, foot } = this.card
    list.removeChild(list.row)
    form.add.onClick = () => this.add()
    foot.clear.onClick = () => this.clear()
    for (const article of ['Pane di casa', 'Basilico']) this.addRow(article)
  }

  private add(): void {
    const { article } = this.card.form
    const text = String(article.value ?? '').trim()
    if (text) this.addRow(text)
    article.value = ''
    article.focus()
  }

  private addRow(article: string): void {
    const { list } = this.card
    const row = list.row.clone()
    row.text.innerText = article
    row.text.onClick = () => this.edit(row.text)
    row.drop.onClick = () => {
      list.removeChild(row)
      this.count(-1)
    }
    list.appendChild(row)
    this.count(1)
  }

  private edit(text: { innerText?: string | null }): void {
    const options = { mode: 'popup', modal: true, autoclose: true, owner: this.id, article: text.innerText }
    // There is only one dialog of this kind, so a second tap doesn't open another one.
    const dialog = ItemDialog.show(this.app, options)
    if (!dialog) return
    dialog.onSaved = (article) => {
      text.innerText = article
    }
  }

  override onBack(_sender: View, info: unknown): void {
    if (info === 'saved') this.card.foot.count.innerText = 'Cambiato.'
  }

  private async clear(): Promise<void> {
    if (this.articles === 0) return
    if (!(await this.app.confirm('Vuoi davvero svuotare la spesa?'))) return
    const { list } = this.card
    while (list.elements?.[0]) list.removeChild(list.elements[0])
    this.count(-this.articles)
  }

  private count(change: number): void {
    this.articles += change
    this.card.foot.count.innerText =
      this.articles === 1 ? 'Un articolo nel cesto' : `${this.articles} articoli nel cesto`
  }
}
