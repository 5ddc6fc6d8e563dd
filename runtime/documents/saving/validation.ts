// Checks a document and its children before they are saved, and a single property after the user has edited it.

import { capitalize, t } from '../../../common/texts'
import { isNull } from '../../../common/values'
import { allDone } from '../allDone'
import { isLeftAlone } from '../changes/documentState'
import { childCollections } from '../tree/childCollections'
import type { Document } from '../document'
import type { DocumentProperty } from '../documentProperty'
import { documentsOf } from '../documents'
import { translatorOf } from '../../session/translation'
import { ALL_LEVELS } from '../levels'

export type ValidationReason = 'change' | 'save' | 'sync'

export interface ValidationOptions {
  reason?: ValidationReason
  /** Levels of children that are validated, too. */
  childLevel?: number
  /** The property that has changed, with the reason "change". */
  property?: string
}

/** What the hook of the class gets, and after it the hooks of the children. */
export interface Validation extends ValidationOptions {
  reason: ValidationReason
  childLevel: number
  /** The hook sets it when the document isn't valid. */
  cancel: boolean
  /** The hook sets it to allow required properties without a value. */
  skip: boolean
}

const REQUIRED = { id: 'x9jFFm+uQdjw1bQ2fNRh0A==', t: '@prop cannot be null' }

export async function validate(document: Document, options: ValidationOptions): Promise<boolean> {
  const validation: Validation = {
    reason: 'save',
    childLevel: ALL_LEVELS,
    skip: false,
    ...options,
    cancel: false,
  }
  document.reconnectFK(validation.childLevel)
  if (isLeftAlone(document)) return areChildrenValid(document, validation)
  await document.processChange()
  if (validation.reason === 'change') return isValid(document, validation)

  // Elements are told at the end, and only of errors that are new or gone.
  const { intProps } = document
  const before = takeErrors(document)
  intProps.validating = true
  try {
    return (await isValid(document, validation)) && (await areChildrenValid(document, validation))
  } finally {
    intProps.validating = false
    const found = takeErrors(document)
    Object.assign(intProps, before)
    document.setError(found.rowError)
    for (const { name } of document.schema.properties)
      document.setError(found.columnsErrors?.get(name) ?? '', name)
  }
}

/** An empty text clears the error. The app may have words of its own for what the runtime says. */
export function setError(row: Document, given: string, property?: string): void {
  const { document } = row
  const text = given && translatorOf(document.app)({ t: given })
  if (document.getError(property) === text) return
  const { intProps } = document
  if (property === undefined) intProps.rowError = text
  else if (text === '') intProps.columnsErrors?.delete(property)
  else (intProps.columnsErrors ??= new Map()).set(property, text)
  if (intProps.validating) return
  document.updateUI((shown) => {
    shown.updateElement()
    const column = property === undefined ? {} : { column: property }
    if (text !== '')
      shown.datamap?.fireOnError(new Error(text), { source: 'validation', row: shown, ...column })
  })
}

async function isValid(document: Document, validation: Validation): Promise<boolean> {
  const { reason, property } = validation
  await document.onValidate?.(reason, validation)
  const { application, asksCloud } = document.app
  // A document that is saved on the cloud is validated there, too.
  if (!document.remote || !asksCloud)
    await documentsOf(application).cloudParts.get(document.schema.className)?.onValidate?.(document, reason)
  if (validation.cancel) return refuse(document, reason, 'custom event')
  if (validation.skip) return true
  if (!checkRequired(document, validation)) return refuse(document, reason, 'internal controls')
  const hasErrors = reason === 'change' ? document.getError(property) !== '' : document.hasErrors()
  return hasErrors ? refuse(document, reason, 'errors') : true
}

async function areChildrenValid(document: Document, validation: Validation): Promise<boolean> {
  const childLevel = validation.childLevel - 1
  if (childLevel < 0) return true
  const answers = await allDone(childCollections(document), ([collection]) =>
    collection.validate({ ...validation, childLevel }),
  )
  return answers.every(Boolean)
}

function refuse(document: Document, reason: ValidationReason, cause: string): false {
  // Whoever still types is wrong at each letter, and the sentence of the browser repeats parts of his text.
  if (reason === 'change') return false
  const { app, schema } = document
  const values = schema.properties.map(({ name }) => document.getColumn(name))
  app.dttobj.addWarning('', `Validation failed for ${cause}:\n${listErrors(document)}`, values)
  tellOfUnasked(document)
  return false
}

/** Many texts don't say which column they mean. */
function listErrors(document: Document): string {
  const errors = Array.from(document.columnsErrors, ([name, text]) => `${name}: ${text}`)
  if (document.rowError) errors.push(document.rowError)
  return errors.length > 0 ? [`*** ${document.getDNA()}`, ...errors].join('\n') : ''
}

/**
 * The class itself doesn't ask for these values. A form may lack their fields, and then nobody can save it, so the cloud's log
 * names them, too.
 */
function tellOfUnasked(document: Document): void {
  const { app, schema } = document
  const names = schema.properties
    .map(({ name }) => name)
    .filter((name) => document.getError(name) === requiredText(document, name))
  const { sync } = app
  if (sync && names.length > 0)
    sync.run(() => sync.log.warn(`${schema.className} isn't saved without ${names.join(', ')}`))
}

/** Marks required properties without a value. Errors that are there already stay. */
function checkRequired(document: Document, { reason, property: changed }: Validation): boolean {
  if (document.deleted) return true
  let isComplete = true
  for (const property of document.schema.properties) {
    const { name } = property
    if (reason === 'change' && name !== changed) continue
    if (document.getError(name) === '' && hasNeededValue(document, property)) continue
    isComplete = false
    if (document.getError(name) === '') document.setError(requiredText(document, name), name)
  }
  return isComplete
}

function hasNeededValue(document: Document, property: DocumentProperty): boolean {
  if (property.nullable || property.datatype === 'ai' || !isNull(document.getColumn(property.name)))
    return true
  return comesFromCounter(document, property.name)
}

/**
 * Whether the value is the counted key of a parent that is still to be inserted. The children get it after the insert.
 */
function comesFromCounter(document: Document, name: string): boolean {
  const { parent, collection } = document
  if (!parent || collection?.parent !== parent || collection.index === undefined) return false
  const definition = parent.schema.getCollDefinition(collection.index)
  const source = definition?.pks[definition.fks.indexOf(name)]
  if (source === undefined) return false
  return parent.schema.columns.get(source)?.datatype === 'ai' || comesFromCounter(parent, source)
}

function requiredText({ app }: Document, name: string): string {
  const text = { ...REQUIRED, lc: app.langCode ?? '' }
  return t(text, app.application.i18m, { prop: capitalize(name) })
}

function takeErrors({ intProps }: Document): {
  rowError: string
  columnsErrors: Map<string, string> | undefined
} {
  const { rowError = '', columnsErrors } = intProps
  intProps.rowError = ''
  intProps.columnsErrors = undefined
  return { rowError, columnsErrors }
}
