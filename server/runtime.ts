// All that the app's classes and screens take from the runtime.

export type { Application } from './application'
export { DataMap } from './data/dataMap'
export type { DataRow } from './data/dataRow'
export { Collection } from './do/collection'
export { cloudPart, onCloud, registerCloudParts, runOperation } from './do/cloudPart'
export type {
  CloudHooks,
  CloudOperations,
  CloudPart,
  ListOf,
  NoOperations,
  OperationsOf,
} from './do/cloudPart'
export type { Document } from './do/document'
export { documentClass, registerDocuments } from './do/documentClass'
export type { DocumentClass } from './do/documentClass'
export { findByKey } from './do/documentLoading'
export type { DocumentKey, DocumentLoadOptions } from './do/documentLoading'
export { columnsOf, defineSchema } from './do/documentSchema'
export type {
  CollectionDefinition,
  ColumnsOf,
  DefaultsOf,
  MembersOf,
  RelationDefinition,
  SchemaDefinition,
} from './do/documentSchema'
export type { SavePhase, SaveStep } from './do/documentSaving'
export type { Validation, ValidationReason } from './do/validation'
export * from './database/query'
export * from './database/source'
export type { FieldDefinition, TableDefinition } from './database/schema/definition'
export { File } from './fs/file'
export { folderOf, lastSegment } from './fs/location'
export { inBackground } from './session/inBackground'
export type { Session } from './session/session'
export {
  box,
  button as plainButton,
  cardHandler,
  cardInput,
  image,
  input as plainInput,
  link,
  map,
  pages,
  screenOf,
  slider,
  subview,
  timer,
} from './view/design'
export * from './view/widgets/ionic/designs'
// Queries have a `list`, too, but no app writes that itself. This one is the widget.
export { list } from './view/widgets/ionic/designs'
export { widgetSheets } from './view/widgets/ionic/sheets'
export type { Design, Designs, InputProperties } from './view/design'
export type { View, ViewClass } from './view/view'
