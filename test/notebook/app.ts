// The smallest app with a table of its own, to see that nothing of another app comes along with it.

import {
  Collection,
  columnsOf,
  content,
  defineSchema,
  documentClass,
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

const note = {
  id: 'note',
  name: 'note',
  fields: [
    { id: 'code', name: 'code', datatype: 'ai', pk: true },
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

const schema = { name: 'Notebook.Note', model: 'Notebook', table: 'note', properties: columnsOf(note) }
export class Note extends documentClass(defineSchema({ ...schema, remoteMethods: {} })) {}

class Notes extends screenOf('Notes', {
  page: page({
    children: {
      content: content({
        children: { list: list({ children: { row: item({ children: { text: label() } }) } }) },
      }),
    },
  }),
}) {
  private readonly notes = this.addPart(new Collection<Note>(this, { name: 'notes', orderBy: 'code' }))

  override onBuild(): void {
    const { row } = this.page.content.list
    this.notes.setRowClass(Note)
    this.notes.onBind = () => {
      this.notes.template = row
      this.notes.linkElementToColumn('text', row.text)
    }
  }

  override async onLoad(): Promise<void> {
    await this.notes.load()
  }
}

class NotebookSession extends Session {
  override stylePayload(): StylePayload {
    return { css: '', req: widgetSheets }
  }

  override onStart(): void {
    joinCloud(this, {})
    Notes.show(this)
  }
}

export function register(application: Application): void {
  registerDocuments(application, [Note])
  application.classes.register('Notes', Notes)
  application.classes.register('Session', NotebookSession)
}
