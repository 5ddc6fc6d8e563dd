// The runtime's door for code that runs on phones and on the cloud. What only the cloud has comes through `cloud.ts`, and
// each further set of widgets through its file in `view/sets/`, and value lists for pickers through `lists.ts`.

// --- The application and its sessions ---
export type { Application } from './application/application'
export { EndedError, NotSupportedError, toError } from './errors/exceptions'
export { isTooMuch } from './errors/statusError'
export { inBackground } from './errors/inBackground'
export { WorkPlaces } from '../common/workPlaces'
export { createTheme, STYLE_MAP } from './device/theme'
export {
  computeHash,
  createSalt,
  decrypt,
  encrypt,
  generateKey,
  generateKeyPair,
  hashPassword,
  privateDecrypt,
  publicEncrypt,
} from './fs/crypt'
export { File } from './fs/file'
export { folderOf, lastSegment } from './fs/location'
export { Papaparse } from './fs/papaparse'
export { Xml } from './fs/xml'
export type { AppRequest } from './session/answers'
export { Academy } from './session/academy'
export { MainPage } from './session/navigation/mainPage'
export type { ScreenMessage } from './session/navigation/mainPage'
export { NavigationStack } from './session/navigation/navigationStack'
export type { OpenScreen, PushOptions } from './session/navigation/navigationStack'
export { getResourceFile, loadResourceFile } from './session/resources'
export { ACS } from './session/rules/acs'
export { Session } from './session/session'
export type { StylePayload } from './session/sessionStyle'
export { addTranslations, translatorOf } from './session/translation'
export type { Translate, Translations } from './session/translation'
export type { Visitor } from './session/visitor'
export { Locale } from './values/locale'
export { openAnalytics } from './analytics/openAnalytics'
export { valueList } from './values/valueList'
export type { ListOperations } from './values/valueList'

// --- Documents and rows ---
export { dataMapLists, documentLists } from './values/runtime'
export { DataMap } from './dataMaps/dataMap'
export type { DataRow } from './dataMaps/dataRow'
export type { Criteria } from './dataMaps/searching/criteria'
export { whenLoadable } from './dataMaps/loading/loadable'
export { cloudPart, onCloud, readOnCloud, registerCloudParts, runOperation } from './documents/cloudPart'
export type {
  CloudHooks,
  CloudOperations,
  CloudPart,
  ListOf,
  NoOperations,
  OperationsOf,
} from './documents/cloudPart'
export { Collection } from './documents/collection'
export { Document } from './documents/document'
export { documentClass, registerDocuments } from './documents/documentClass'
export type { DocumentClass } from './documents/documentClass'
export { columnsOf, defineSchema } from './documents/documentSchema'
export type {
  CollectionDefinition,
  ColumnsOf,
  DefaultsOf,
  MembersOf,
  RelationDefinition,
  SchemaDefinition,
} from './documents/documentSchema'
export { findByKey, FOUND_SEVERAL } from './documents/loading/documentLoading'
export type { DocumentKey, DocumentLoadOptions } from './documents/loading/documentLoading'
export { UnansweredSave } from './documents/saving/cloudSaves'
export type { SavePhase, SaveStep } from './documents/saving/documentSaving'
export type { Validation, ValidationReason } from './documents/saving/validation'

// --- The database and its queries ---
export { Database } from './database/database'
export type { LockedStatement } from './database/transactions/transactions'
export * from './database/query'
export { fieldById } from './database/schema/definition'
export type {
  DataModelSchema,
  FieldDefinition,
  IndexDefinition,
  TableDefinition,
} from './database/schema/definition'
export * from './database/source'

// --- The channel between phone and cloud ---
export { claimIdentity, joinCloud, launcherOf } from './channel/joinCloud'
export { InterruptedError } from './channel/phone/askedCommands'
export { deserializeObject, serializeObject } from './channel/taggedValues'
export { topicsMatches } from './channel/messages/topics'
export { SyncPlugin } from './channel/syncPlugin'
export { autoConnectTypes } from './channel/types'
export type { ConnectOutcome, ConnectRequest, SyncMessage } from './channel/types'

// --- Screens ---
export { Animation, AnimationSegment } from './view/animation'
export {
  box,
  button as plainButton,
  cardHandler,
  cardInput,
  frame,
  image,
  input as plainInput,
  link,
  map,
  meter,
  pages,
  payButton,
  screenOf,
  slider,
  span,
  subview,
  symbol,
  timer,
} from './view/design'
export type { AnyElement } from './view/internalProperties'
export type { OpenOptions } from './view/description'
export type { Design, Designs, ElementOf, InputProperties } from './view/design'
export { RemElem } from './view/remElem'
export type { TreeNode } from './view/treeNode'
export type { View, ViewClass } from './view/view'
export { widgetClasses } from './view/widgets'
export type { FoundPlace, MapPlace } from './view/widgets/gmap'
export * from './view/widgets/ionic/designs'
// Queries have a `list`, too, but no app writes that itself. This one is the widget.
export { list } from './view/widgets/ionic/designs'
export type { IonInput } from './view/widgets/ionic/input'
export type { IonNavController } from './view/widgets/ionic/navController'
export { IonSelect } from './view/widgets/ionic/select'
export { widgetSheets } from './view/widgets/ionic/sheets'
export type { StripeHandler } from './view/widgets/stripe'
