// One record of a data map: its values and their originals, its state and errors, and its element on the screen. The
// rows of a map have a property for each column: `row.Nome = 'Pane'`. The state is in two records, so that a row of one
// list can share the state of a row in another.

import type { Database } from '../database/database'
import type { QueryObject } from '../database/query'
import type { Session } from '../session/session'
import type { BoundDataRow, RemElem } from '../view/remElem'
import { TreeNode } from '../view/treeNode'
import type { CloneMap } from '../view/treeNode'
import type { DataColumn } from './dataColumn'
import type { DataGroup } from './groups/dataGroup'
import type { DataMap } from './dataMap'
import type { DataSchema } from './dataSchema'
import type { RowSet } from './rowSet'
import * as edits from './rows/rowEdits'
import * as elements from './shown/rowElement'
import type { KeptElement } from './shown/keptElements'
import * as errors from './rows/rowErrors'
import * as json from './rows/rowJson'
import type { RowJsonOptions } from './rows/rowJson'
import * as queries from './rows/rowQueries'
import * as state from './rows/rowState'
import * as values from './rows/rowValues'
import * as visibleRows from './shown/visibleRows'

/** Column values by name. A column that was never set has no entry, which differs from null. */
export type RowValues = Record<string, unknown>

export interface RowClass<R extends DataRow = DataRow> {
  new (owner: RowSet | Session, data?: DataRow | RowValues): R
  readonly prototype: R
}

/** The state that belongs to the record. Rows that show the same document share it. */
export interface InternalState {
  app: Session
  values: RowValues
  /** The earlier values of changed columns. Only an updated row has them. */
  originalValues?: Map<string, unknown> | undefined
  inserted?: boolean
  /** The row was made here, even if it is stored by now. */
  wasInserted?: boolean
  deleted?: boolean
  /** The save of this record alone that is running. */
  save?: { readonly ended: Promise<void> } | undefined
  rowError?: string
  columnsErrors?: Map<string, string> | undefined
}

/** How the row is shown in its own map. */
export interface DisplayState {
  datamap?: DataMap | undefined
  hidden?: boolean
  element?: RemElem | undefined
  /** The parts of the row's element, by the ids of the elements in the template. */
  map?: CloneMap | undefined
  /** Copies of the map's sub-maps for this row. */
  subDataMaps?: DataMap[] | undefined
  /** The innermost group to which the row belongs. */
  group?: DataGroup | undefined
  /** The last known place among the visible rows. */
  lastPosition?: number
}

export class DataRow implements BoundDataRow {
  intProps: InternalState
  uiProps: DisplayState

  constructor(owner: RowSet | Session, data?: DataRow | RowValues) {
    const datamap = owner instanceof TreeNode ? (owner as DataMap) : undefined
    this.intProps = { app: datamap ? datamap.app : (owner as Session), values: {} }
    this.uiProps = { datamap }
    if (data) values.assignAll(this, data)
  }

  get app(): Session {
    return this.intProps.app
  }

  set app(app: Session) {
    this.intProps.app = app
  }

  /** The row's place among the visible rows of the map; -1 when it isn't visible. */
  get position(): number {
    return state.positionOf(this)
  }

  /** The row's place among all rows of the map. */
  get index(): number {
    return this.datamap?.rows.indexOf(this) ?? -1
  }

  get element(): RemElem | undefined {
    return this.uiProps.element
  }

  set element(element: RemElem | undefined) {
    this.uiProps.element = element
  }

  get map(): CloneMap | undefined {
    return this.uiProps.map
  }

  set map(map: CloneMap | undefined) {
    this.uiProps.map = map
  }

  get datamap(): DataMap | undefined {
    return this.uiProps.datamap
  }

  set datamap(map: RowSet | undefined) {
    this.uiProps.datamap = map as DataMap | undefined
  }

  get subDataMaps(): DataMap[] | undefined {
    return this.uiProps.subDataMaps
  }

  set subDataMaps(maps: DataMap[] | undefined) {
    this.uiProps.subDataMaps = maps
  }

  get group(): DataGroup | undefined {
    return this.uiProps.group
  }

  set group(group: DataGroup | undefined) {
    this.uiProps.group = group
  }

  // --- State ---

  get inserted(): boolean {
    return this.intProps.inserted === true
  }

  set inserted(inserted: boolean) {
    if (inserted === this.inserted) return
    this.intProps.inserted = inserted
    if (inserted) this.intProps.wasInserted = true
    if (!inserted) this.updateElement()
  }

  /** A deleted row disappears from the list at once, and from the database when the map is saved. */
  get deleted(): boolean {
    return this.intProps.deleted === true
  }

  set deleted(deleted: boolean) {
    state.changeVisibility(this, () => (this.intProps.deleted = deleted))
  }

  get updated(): boolean {
    return this.intProps.originalValues !== undefined
  }

  set updated(updated: boolean) {
    if (updated === this.updated) return
    this.intProps.originalValues = updated ? new Map() : undefined
    if (!updated) this.updateElement()
  }

  get hidden(): boolean {
    return this.uiProps.hidden === true
  }

  set hidden(hidden: boolean) {
    state.changeVisibility(this, () => (this.uiProps.hidden = hidden))
  }

  isVisible(): boolean {
    return !this.hidden && !this.deleted
  }

  /** Whether there is something to save. */
  isModified(): boolean {
    const { inserted, deleted, updated } = this
    // A new row that was deleted again was never in the database.
    return !(inserted && deleted) && (inserted || deleted || updated)
  }

  /** Counts the row as unchanged. */
  setOriginal(): void {
    this.updated = false
    this.inserted = false
  }

  /** Takes all changes back; a new row leaves the map. */
  restoreOriginal(): void {
    state.restoreOriginal(this)
  }

  // --- Values ---

  get values(): RowValues {
    return this.intProps.values
  }

  set values(read: RowValues) {
    this.intProps.values = read
  }

  get originalValues(): Map<string, unknown> | undefined {
    return this.intProps.originalValues
  }

  set originalValues(originals: Map<string, unknown> | undefined) {
    this.intProps.originalValues = originals
  }

  getSchema(): DataSchema | undefined {
    return this.datamap?.schema
  }

  /** The record that holds the column's value. */
  getValueContainer(_column: DataColumn): RowValues {
    return this.intProps.values
  }

  getColumn(column: string): unknown {
    return Reflect.get(this, column)
  }

  /** Changes a value as `row.Nome = …` does. `convert`: false for a value that has the column's type. */
  setValue(column: string, value: unknown, convert = true): void {
    values.setValue(this, column, value, convert)
  }

  /** Stores a value that doesn't count as a change. Nobody is told, and it isn't saved. */
  assignValue(column: string, value: unknown, convert = true): void {
    values.assignValue(this, column, value, convert)
  }

  /** Takes the values of a record that a database has read. They have the right types already. */
  takeValues(read: RowValues): void {
    this.intProps.values = read
  }

  /** What the column held before its first change. */
  getOriginalValue(column: string): unknown {
    const originals = this.originalValues
    return originals?.has(column) ? originals.get(column) : this.getColumn(column)
  }

  setOriginalValue(column: string, oldValue: unknown): void {
    values.setOriginalValue(this, column, oldValue)
  }

  /** Gives columns without a value their defaults. Without `all`, only columns that belong to no table get them. */
  initDefaults(all = false): void {
    values.initDefaults(this, all)
  }

  notifyChangeToParentObserver(column: string, oldValue: unknown): void {
    values.notifyObservers(this, column, oldValue)
  }

  /** Whether the other one has values, and this row has the same. Nulls of the other don't count. */
  matches(other: DataRow | RowValues): boolean {
    return values.matches(this, other)
  }

  /** The user has changed an element that shows the row. Gives the column that has taken the value. */
  chgProp(element: RemElem, property: string, value: unknown, isEcho = false): DataColumn | undefined {
    return edits.takeEdit(this, element, property, value, isEcho)
  }

  /** The user has dragged the row's element elsewhere. */
  followElement(element: RemElem, place: number): void {
    if (this.datamap && element === this.element) visibleRows.followElement(this.datamap, this, place)
  }

  // --- Errors ---

  get rowError(): string {
    return this.intProps.rowError ?? ''
  }

  set rowError(text: string) {
    this.intProps.rowError = text
  }

  get columnsErrors(): ReadonlyMap<string, string> {
    return this.intProps.columnsErrors ?? errors.NO_ERRORS
  }

  /** Marks a column, or without one the whole row; an empty text clears the mark. */
  setError(text: string, column?: string): void {
    errors.setError(this, text, column)
  }

  getError(column?: string): string {
    return column === undefined ? this.rowError : (this.columnsErrors.get(column) ?? '')
  }

  getErrors(): string[] {
    return [...(this.rowError ? [this.rowError] : []), ...this.columnsErrors.values()]
  }

  hasErrors(): boolean {
    return this.rowError !== '' || this.columnsErrors.size > 0
  }

  clearErrors(): void {
    errors.clearErrors(this)
  }

  // --- Statements ---

  /** Null when there is nothing to write. `store`: the database that the values are written for. */
  getInsertQuery(store?: Database): QueryObject | null {
    return queries.getInsertQuery(this, store)
  }

  getUpdateQuery(store?: Database): QueryObject | null {
    return queries.getUpdateQuery(this, store)
  }

  getDeleteQuery(store?: Database): QueryObject {
    return queries.getDeleteQuery(this, store)
  }

  // --- JSON ---

  toJSON(): unknown {
    return json.toArray(this)
  }

  intoJSON(options: RowJsonOptions = {}): unknown {
    return options.asArray ? json.toArray(this, options) : json.toRecord(this, options)
  }

  loadFromJSON(read: unknown): void {
    json.loadFromArray(this, read)
  }

  getDebugInfo(): object {
    return json.getDebugInfo(this)
  }

  // --- The element that shows the row ---

  /** Has the elements of the row show its values, on a later turn. */
  updateElement(): void {
    elements.askForUpdate(this)
  }

  createElement(): void {
    elements.createElement(this)
  }

  /** Whether the row has an element of its own on the screen. */
  hasElement(): boolean {
    return elements.hasElement(this)
  }

  removeElement(): void {
    elements.removeElement(this)
  }

  attachElement(kept: KeptElement): void {
    elements.attachElement(this, kept)
  }

  /** Takes the element from the row, so that another row can use it. Nothing when there is none to give. */
  detachElement(): KeptElement | undefined {
    return elements.detachElement(this)
  }

  /** Whether the row is among those that the list already shows. */
  inPagination(): boolean {
    const { datamap } = this
    if (datamap?.useWindow) return datamap.listWindow.has(this.position)
    if (!datamap?.pageSize) return true
    const { position } = this
    return position >= 0 && position < datamap.pageLimit
  }

  /** A document has changed. Lists inside the row may show it. */
  handleDocUpdate(document: object): void {
    for (const map of this.subDataMaps ?? []) map.handleDocUpdate(document)
  }

  close(): void {
    for (const map of this.subDataMaps ?? []) {
      map.close()
      // The row may be shown again, with new ones.
      if (map.name) Reflect.deleteProperty(this, map.name)
    }
    this.subDataMaps = undefined
    // Its element may show another row by now, and must not follow this one.
    this.app.application.observer.deleteObservers(this)
  }
}
