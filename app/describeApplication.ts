// Tells an application what it is: which build of the app, with which files, in which languages.

import type { Application } from '../runtime'
import { resMap } from './resMap'

/** What the build says of itself. Analytics, trace and feedback read it, and so does the choice of the tenant. */
export interface BuildRecord {
  /** Identifier of this build, "@", the edition's id, "-" and the build's number. */
  buildVersion: string
  /** Name and version for people. */
  buildName: string
  date: string
  id: string
  name: string
  forkID: string
  forkChainID: string
  projectID: string
  branch: string
}

/** The build writes this value. Tests have none. */
declare const BUILD_RECORD: BuildRecord | undefined

const MANDATORY = 'x9jFFm+uQdjw1bQ2fNRh0A=='

/** For each language, the texts by their translation ids. */
export type Translations = Readonly<Record<string, Readonly<Record<string, string>>>>

/** The runtime's texts are in English, the app's own in Italian: see session/language.ts. */
const translations: Translations = {
  it: { [MANDATORY]: '@prop non può essere vuoto' },
}

export function describeApplication(application: Application): void {
  if (typeof BUILD_RECORD !== 'undefined') Object.assign(application.info, BUILD_RECORD)
  application.resMap = resMap
  addTranslations(application, translations)
}

export function addTranslations({ i18m: { languages } }: Application, added: Translations): void {
  for (const [language, texts] of Object.entries(added)) {
    const table = languages.get(language) ?? new Map<string, string>()
    for (const [id, text] of Object.entries(texts)) table.set(id, text)
    languages.set(language, table)
  }
}
