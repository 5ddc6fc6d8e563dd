// All that the app's classes and screens take from the runtime.

export type { Application } from './application/application'
export { DataMap } from './dataMaps/dataMap'
export type { DataRow } from './dataMaps/dataRow'
export { Collection } from './documents/collection'
export { cloudPart, onCloud, registerCloudParts, runOperation } from './documents/cloudPart'
export type {
  CloudHooks,
  CloudOperations,
  CloudPart,
  ListOf,
  NoOperations,
  OperationsOf,
} from './documents/cloudPart'
export type { Document } from './documents/document'
export { documentClass, registerDocuments } from './documents/documentClass'
export type { DocumentClass } from './documents/documentClass'
export { findByKey } from './documents/loading/documentLoading'
export type { DocumentKey, DocumentLoadOptions } from './documents/loading/documentLoading'
export { columnsOf, defineSchema } from './documents/documentSchema'
export type {
  CollectionDefinition,
  ColumnsOf,
  DefaultsOf,
  MembersOf,
  RelationDefinition,
  SchemaDefinition,
} from './documents/documentSchema'
export type { SavePhase, SaveStep } from './documents/saving/documentSaving'
export type { Validation, ValidationReason } from './documents/saving/validation'
export * from './database/query'
export * from './database/source'
export type { FieldDefinition, TableDefinition } from './database/schema/definition'
export { File } from './fs/file'
export { folderOf, lastSegment } from './fs/location'
export { inBackground } from './application/inBackground'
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
