// One property of a document class: a column of its table, a value of a related document, or a value that lives in
// memory alone.

import { DataColumn } from '../dataMaps/dataColumn'
import type { DataRow, RowClass } from '../dataMaps/dataRow'
import type { DataSchema } from '../dataMaps/dataSchema'
import type { ListOperations } from '../values/valueList'
import type { DataType } from '../values/convert'

export interface PropertyDefinition {
  readonly type?: DataType
  readonly length?: number | undefined
  readonly scale?: number | undefined
  readonly key?: boolean | undefined
  readonly required?: boolean | undefined
  /** Value of new documents; "now", "today" and "time" stand for the moment in which one is made. */
  readonly default?: unknown
  /** Column of the table, where it has another name. */
  readonly column?: string
  readonly valueList?: ListOperations
  /** Name in a web service. */
  readonly tag?: string
  /** Class of a property that holds a whole document. */
  readonly document?: string
}

export class DocumentProperty extends DataColumn {
  /** The column of the table, or of the related document's. */
  dmCode: string | undefined = undefined
  /** Relation through which the value is read. */
  relatedDoc: string | undefined = undefined
  relatedCls: string | undefined = undefined
  objectType: string | undefined = undefined
  valueList: ListOperations | undefined = undefined
  tag: string | undefined = undefined

  constructor(parent?: DataSchema, definition?: PropertyDefinition & { name: string }) {
    super(parent)
    if (!definition) return
    const { name, type, length, scale, key, required, valueList, tag, document } = definition
    this.name = name
    this.datatype = type
    this.maxlength = length
    this.scale = scale
    this.pk = key ?? false
    this.nullable = !required
    this.default = definition.default
    this.valueList = valueList
    this.tag = tag
    this.objectType = document
  }

  /** Whether it is a column of the class's own table; only these are written. */
  override isMaster(): boolean {
    return this.dmCode !== undefined && this.relatedDoc === undefined
  }

  /** App code reads a value or null. Whether a value was ever set matters only to the code that writes it. */
  override defineClassProperty(documentClass: RowClass): void {
    super.defineClassProperty(documentClass)
    const { name } = this
    Object.defineProperty(documentClass.prototype, name, {
      get(this: DataRow) {
        return this.intProps.values[name] ?? null
      },
      set(this: DataRow, value: unknown) {
        this.setValue(name, value)
      },
      enumerable: true,
    })
  }
}
