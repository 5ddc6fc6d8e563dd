// The smallest app with a table of its own. Nobody signs in: whoever opens its page has notes there that others don't see.

import { generateUID36 } from '../../common/ids'
import { plainText } from '../../common/texts'
import {
  Collection,
  columnsOf,
  content,
  defineSchema,
  documentClass,
  input,
  item,
  joinCloud,
  label,
  list,
  page,
  registerDocuments,
  screenOf,
  Session,
  widgetSheets,
} from '../../runtime'
import type { Application, DataModelSchema, StylePayload, TableDefinition } from '../../runtime'

/**
 * `as const` keeps the ids and datatypes as literal types, and `satisfies` checks the table
 * without widening them.
 */
const note = {
  id: 'note',
  name: 'note',
  fields: [
    { id: 'code', name: 'code', datatype: 'ai', pk: true },
    { id: 'owner', name: 'owner', datatype: 'vc', maxlen: 36, notn: true },
    { id: 'text', name: 'text', datatype: 'vc', maxlen: 100, notn: true },
  ],
} as const satisfies TableDefinition

export const notebook: DataModelSchema = {
  id: 'notebook',
  name: 'Notebook',
  type: 'Notebook',
  cs: false,
  tables: [note],
}

/**
 * The properties come from the table's own definition, so a new column is added in one place.
 */
const schema = { name: 'Notebook.Note', model: 'Notebook', table: 'note', properties: columnsOf(note) }
export class Note extends documentClass(defineSchema({ ...schema, remoteMethods: {} })) {}

class Notes extends screenOf('Notes', {
  page: page({
    children: {
      content: content({
        children: {
          text: input({ placeholder: 'New note' }),
          list: list({ children: { row: item({ children: { text: label() } }) } }),
        },
      }),
    },
  }),
}) {
  private readonly notes = this.addPart(new Collection<Note>(this, { name: 'notes', orderBy: 'code' }))

  override onBuild(): void {
    const { text, list: shown } = this.page.content
    text.onChange = () => this.write()
    this.notes.setRowClass(Note)
    // The template row has to be set along with the link, because the link points to a label
    // inside that row.
    this.notes.onBind = () => {
      this.notes.template = shown.row
      this.notes.linkElementToColumn('text', shown.row.text)
    }
  }

  override async onLoad(): Promise<void> {
    await this.notes.load()
  }

  private async write(): Promise<void> {
    const { text } = this.page.content
    const note = new Note(this.app, { owner: userOf(this.app), text: text.value })
    note.inserted = true
    // After a refused save the text stays in the field, so it can be sent again. Only a stored
    // note empties the field and reloads the list.
    if (!(await note.save())) return
    text.value = ''
    await this.notes.reload()
  }
}

/** Whoever knows it has the notes. So it is drawn by chance, and only this browser keeps it. */
function userOf(session: Session): string {
  // Only the first call draws an id. Later calls find the cookie, so `onStart` and `write` name
  // the same owner; a new id each time would separate a note from the user who joined the cloud.
  if (!session.cookies.user) session.setCookie('user', generateUID36(), { exdays: 365 })
  return plainText(session.cookies.user)
}

class NotebookSession extends Session {
  override stylePayload(): StylePayload {
    return { css: '', req: widgetSheets }
  }

  override onStart(): void {
    // The cloud has to know the user before the screen shows, because the screen loads notes and
    // the cloud picks them by user.
    joinCloud(this, { user: userOf(this) })
    Notes.show(this)
  }
}

export function register(application: Application): void {
  registerDocuments(application, [Note])
  application.classes.register('Notes', Notes)
  application.classes.register('Session', NotebookSession)
}
