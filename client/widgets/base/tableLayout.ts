// Lays out children in the cells of a table, `numCols` of them in a row. Each child has its own cell. The style sheet
// hides a cell with its child, and a hidden cell takes no column.

import type { Client } from '../../client'
import { Element } from '../../element/element'
import type { TreeNode } from '../../element/element'
import type { Container } from './container'

export interface CellPlace {
  row: number
  column: number
}

export function placeInCell(container: Container, node: HTMLElement): void {
  let row = container.lastRowInserted
  if (!row || shownCells(row) >= container.numCols!) {
    row = document.createElement('tr')
    container.domObj.append(row)
    container.lastRowInserted = row
  }
  const cell = document.createElement('td')
  cell.append(node)
  row.append(cell)
}

/** When a child leaves, removes the empty cells at the end of its row, and rows that are empty then. */
export function removeEmptiedCells(container: Container, child: TreeNode): void {
  for (const node of child.rootNodes().reverse()) {
    let row = node.parentElement?.parentElement
    while (row?.parentElement === container.domObj) {
      while (row.lastElementChild && isEmptyWithout(row.lastElementChild, node)) row.lastElementChild.remove()
      if (row.childElementCount > 0) break
      const before = row.previousElementSibling as HTMLElement | null
      row.remove()
      row = before
    }
  }
  if (!container.lastRowInserted?.parentElement)
    container.lastRowInserted = (container.domObj.lastElementChild as HTMLElement | null) ?? undefined
}

export function addRow(container: Container, position: number | null | undefined): void {
  if (container.layout !== 'table') return
  const row = document.createElement('tr')
  for (let i = 0; i < container.numCols!; i++) row.append(document.createElement('td'))
  insertAt(container.domObj, row, position)
}

export function addColumn(container: Container, position: number | null | undefined): void {
  if (container.layout !== 'table') return
  for (const row of rows(container)) insertAt(row, document.createElement('td'), position)
  container.numCols!++
}

export function setCellContent(
  container: Container,
  elementId: string,
  place: CellPlace,
  replace: boolean,
): void {
  const cell = getCell(container, place)
  const element = container.client.eleMap.get(elementId)
  if (!cell || !(element instanceof Element)) return
  if (replace) cell.replaceChildren()
  cell.append(element.getRootObject())
}

export function removeCellContent(container: Container, place: CellPlace): void {
  const cell = getCell(container, place)
  if (cell) emptyCell(container, cell)
}

export function setRowSpan(container: Container, place: CellPlace, rowspan: number): void {
  const cell = getCell(container, place)
  if (!cell) return
  cell.rowSpan = rowspan
  for (let i = 1; i < rowspan; i++) removeCell(container, { row: place.row + i, column: place.column })
}

export function setColSpan(container: Container, place: CellPlace, colspan: number): void {
  const cell = getCell(container, place)
  if (!cell) return
  cell.colSpan = colspan
  // After each removal the next cell has the same place.
  for (let i = 1; i < colspan; i++) removeCell(container, { row: place.row, column: place.column + 1 })
}

function removeCell(container: Container, place: CellPlace): void {
  const cell = getCell(container, place)
  if (!cell) return
  emptyCell(container, cell)
  cell.remove()
}

/** Closes the elements in the cell, so that a later layout doesn't bring them back. */
function emptyCell({ client }: Container, cell: HTMLElement): void {
  for (const node of Array.from(cell.childNodes).reverse()) {
    node.remove()
    const element = elementOf(client, node)
    if (!element) continue
    element.parent.elements = element.parent.elements?.filter((child) => child !== element) ?? []
    element.close()
  }
}

function elementOf(client: Client, node: Node): Element | undefined {
  for (const object of client.eleMap.values())
    if (object instanceof Element && object.getRootObject() === node) return object
  return undefined
}

/** The rows of tables inside the cells count, too. */
function rows(container: Container): HTMLElement[] {
  return [...container.domObj.getElementsByTagName('tr')]
}

function getCell(container: Container, { row, column }: CellPlace): HTMLTableCellElement | undefined {
  if (container.layout !== 'table') return undefined
  return rows(container)[row]?.getElementsByTagName('td')[column]
}

/** Does nothing for a position beyond the end. */
function insertAt(parent: HTMLElement, node: HTMLElement, position: number | null | undefined): void {
  const at = position ?? parent.childElementCount
  if (at <= parent.childElementCount) parent.insertBefore(node, parent.children[at] ?? null)
}

function shownCells(row: HTMLElement): number {
  return Array.from(row.children).filter(
    ({ firstElementChild }) =>
      !(firstElementChild instanceof HTMLElement && firstElementChild.style.display === 'none'),
  ).length
}

function isEmptyWithout(cell: globalThis.Element, node: HTMLElement): boolean {
  return !cell.firstChild || cell.firstChild === node
}
