// A phone book with a million people, each of whom can be renamed, removed or followed by a new one.

import { box, plainButton, plainInput, screenOf } from '../../../runtime'
import { PhoneBook, phoneBook } from '../../support/phoneBook'

export class People extends screenOf('People', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'Rubrica' }),
      chosen: box({
        className: 'line',
        children: {
          who: box({ tag: 'p', className: 'answer' }),
          add: plainButton({ text: 'Aggiungi dopo' }),
        },
      }),
      list: box({
        tag: 'ul',
        className: 'list',
        style: { height: '320px' },
        children: {
          row: box({
            tag: 'li',
            children: {
              number: plainButton({ className: 'text', title: 'Scegli' }),
              who: plainInput({ type: 'text', title: 'Nome' }),
              drop: plainButton({ className: 'drop', title: 'Togli', innerText: '×' }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private people!: PhoneBook

  override onBuild(): void {
    const { list, chosen } = this.card
    const people = this.addPart(new PhoneBook(this, { name: 'people', ...phoneBook }))
    this.people = people
    people.onBind = () => {
      people.template = list.row
      people.linkElementToColumn('Numero', list.row.number)
      people.linkElementToColumn('Nome', list.row.who)
      people.linkElementToColumn('Nome', chosen.who)
    }
    people.onRowComposition = (row, element: typeof list.row) => {
      element.toggleClass('chosen', row === people.row)
      element.number.onClick = () => (people.position = row.position)
      element.drop.onClick = () => people.delete(row)
    }
    chosen.add.onClick = () => {
      const { row } = people
      if (row)
        people.insert({ Numero: 0, Nome: 'Nuovo' }, { index: row.index + 1, position: row.position + 1 })
    }
  }

  override async onLoad(): Promise<void> {
    await this.people.load()
  }
}
