// A list that has elements only for the rows near the screen.

import {
  autoComplete,
  button,
  content,
  header,
  item,
  label,
  list,
  note,
  page,
  screenOf,
  text,
  title,
  toolbar,
} from '../../runtime'
import { PhoneBook, phoneBook } from '../support/phoneBook'

/**
 * The design `person` is not a row itself but the pattern for rows: `onBuild` hands it to the
 * phone book `people`, which fills it from its columns. A second phone book, `found`, feeds only
 * the search field.
 */
export class LongList extends screenOf('LongList', {
  page: page({
    children: {
      header: header({ children: { bar: toolbar({ children: { title: title({ text: 'Rubrica' }) } }) } }),
      content: content({
        children: {
          search: item({
            children: {
              field: autoComplete({ placeholder: 'Nome o telefono', clear: true }),
            },
          }),
          list: list({
            children: {
              person: item({
                detail: 'none',
                children: {
                  number: note({ itemSide: 'left' }),
                  label: label({ children: { who: text({ type: 'h2' }), phone: text({}) } }),
                  remove: button({ icon: 'trash', clear: true, color: 'danger', title: 'Elimina' }),
                },
              }),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * Set in `onBuild` and not in a constructor, hence the `!`. `onLoad` relies on it being there.
   */
  private people!: PhoneBook

  override onBuild(): void {
    const { header: head, content: body } = this.page
    const { person } = body.list
    const people = this.addPart(new PhoneBook(this, { name: 'people', ...phoneBook }))
    this.people = people
    people.onBind = () => {
      people.template = person
      people.linkElementToColumn('Numero', person.number)
      people.linkElementToColumn('Nome', person.label.who)
      people.linkElementToColumn('Telefono', person.label.phone)
    }
    // The colour is assigned in both cases, so an element composed again for another row does not
    // keep 'primary'. The position is read at the click, not when the row is composed.
    people.onRowComposition = (row, element: typeof person) => {
      element.color = row === people.row ? 'primary' : undefined
      element.onClick = () => (people.position = row.position)
      element.remove.onClick = () => people.delete(row)
    }
    const found = this.addPart(new PhoneBook(this, { name: 'found', schema: phoneBook.schema, query: {} }))
    const { field } = body.search
    found.onBind = () => found.attachElement(field, 'data', ['Numero', 'Nome', 'Telefono'])
    // The field's value is taken as a number that counts from 1, while positions count from 0: the
    // value '12' moves `people` to position 11.
    field.onChange = () => (people.position = Number(field.value) - 1)
    people.onDataChange = () => {
      // The Italian format puts dots between thousands, so 12345 people read as '12.345'.
      head.bar.title.innerText = `Rubrica: ${people.count.toLocaleString('it-IT')} persone`
    }
  }

  override async onLoad(): Promise<void> {
    await this.people.load()
  }
}
