// Answers a load with its documents as the phone may see them, unless there are too many.

import type { RowValues } from '../../dataMaps/dataRow'
import type { Collection } from '../../documents/collection'
import type { DocumentClass } from '../../documents/documentClass'
import { rowIntoJSON } from '../../documents/json/documentJson'
import type { Session } from '../../session/session'
import type { CommandResult } from '../syncCmd'
import { DOCUMENT_FORM } from '../taggedValues'
import type { RowCondition } from './documentAccess'
import { visibleJson } from './documentFilter'
import { tooMany } from './loadMeasure'
import type { Measure } from './loadMeasure'

interface AnswerOptions {
  measure: Measure
  content?: DocumentClass
  children?: RowCondition | undefined
  page?: number | undefined
}

export async function answerWith(collection: Collection, options: AnswerOptions): Promise<CommandResult> {
  return { sent: { type: 'coll', data: await answerRows(collection, options) } }
}

/** The rows as the phone may see their documents. */
export async function answerValues(
  session: Session,
  content: DocumentClass,
  rows: readonly RowValues[],
  measure: Measure,
): Promise<unknown[]> {
  // Checked before any row is converted. Exactly `most` rows still pass; with 10,000 allowed, row
  // 10,001 makes the whole load fail instead of cutting the list.
  if (rows.length > measure.most) throw tooMany(measure)
  const pieces = session.application.longWork.begin(session)
  const json: unknown[] = []
  for (const row of rows) {
    if (pieces.isOver()) await pieces.next()
    const visible = visibleJson(session, rowIntoJSON(content, session, row), content)
    // A row that the phone may not see leaves no gap, so the answer can be shorter than `rows`.
    if (visible !== undefined) json.push(visible)
  }
  return json
}

/** The documents as the phone may see them. Those that aren't loaded yet leave an empty place. */
export async function answerRows(
  { app, rows, pages, dataPageSize }: Collection,
  { measure, content, children, page }: AnswerOptions,
): Promise<unknown[]> {
  const start = page === undefined ? 0 : pages.start(page)
  const shown = rows.slice(start, page === undefined ? undefined : start + dataPageSize)
  // Counts what stands below the shown documents too, so even a short page can exceed the measure.
  // Places not loaded yet count nothing.
  const documents = shown.flatMap((document) => document?.getAllDocuments() ?? [])
  if (documents.length > measure.most) throw tooMany(measure)
  const pieces = app.application.longWork.begin(app)
  const json: unknown[] = []
  for (const document of shown) {
    if (pieces.isOver()) await pieces.next()
    // Null and undefined differ here: null holds the place of a document that isn't loaded, while
    // undefined means a hidden one, which is skipped, so that later documents move up.
    const visible = document ? visibleJson(app, document.intoJSON(DOCUMENT_FORM), content, children) : null
    if (visible !== undefined) json.push(visible)
  }
  return json
}
