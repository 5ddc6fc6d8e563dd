// What the build, the server and `npm run dev` know of an app. Its folder says it in a file `served.ts`. An app without that
// file gets what is usual.

import { existsSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ENGLISH_ANSWERS } from '../host/answers'
import type { HostAnswer } from '../host/answers'
import type { ServiceLosses } from '../common/serviceSettings'
import type { DataModelSchema } from '../runtime'
import type { BuildRecord } from '../runtime/application/application'

export interface ServedApp {
  readonly name: string
  /** What phones write below its icon. */
  readonly shortName: string
  /** That of its page. */
  readonly language: string
  /** What phones show before the app does. */
  readonly colour: string
  readonly icons: Icons
  /** What people read while the server is renewed, where a proxy shows them `client/updating.html`. */
  readonly renewal: { readonly title: string; readonly text: string }
  /**
   * What they read when the server itself refuses something, such as a file that is too large. Without it, an app whose page is
   * Italian says it in Italian, and any other in English.
   */
  readonly answers: Readonly<Partial<Record<HostAnswer, string>>>
  /** By these, traces and launchers know the app. `edition` ends the ids of its builds. */
  readonly ids: Omit<BuildRecord, 'buildVersion' | 'buildName' | 'date'> & { readonly edition: string }
  /**
   * The time zone whose hours it shows on phones anywhere, if its session has it, too: `override readonly locale = new
   * Locale('Europe/Rome')`.
   */
  readonly timeZone?: string
  /** Fonts that its page loads at once. Paths are relative to the page. */
  readonly fonts: readonly string[]
  /** Other files that the browser keeps for times without a network, such as `../resources/logo.png`. They replace `ALL_ICONS`. */
  readonly kept: readonly string[]
  /** Makes the app's own files. The page is there already when the first look is added to it. */
  readonly writeFiles?: (publicFolder: string) => Promise<void>
  readonly writeFirstPages?: (publicFolder: string) => Promise<void>
  /** With it phones can install the app. */
  readonly launcher?: Launcher
  readonly database?: OwnDatabase
  /** What its users miss while a setting of the services outside isn't there: "nobody can register". The start says so. */
  readonly losses: ServiceLosses
  /** Settings of whoever tries the app out and names no others. */
  readonly trialSettings: Readonly<Record<string, string>>
  /** Sources that only a start reads, and those of screens that the cloud needs for phones. `npm run dev` looks at them. */
  readonly readAtStart?: RegExp
  readonly readOnCloud?: RegExp
}

export interface Icons {
  /** Has files like those in `shell/icons/`, for the page and for the projects for phones. */
  readonly folder: string
  /** What Android shows around the icon. */
  readonly ground: string
}

/** What the launcher is called, and which device plugins it offers to the app. */
export interface Launcher {
  readonly name: string
  readonly version: string
  /** Its name in the phones' stores. */
  readonly applicationId: string
  /** With the scheme "notes", addresses like "notes://APP?page=7" open the app. */
  readonly scheme: string
  /** An iPhone uses no others in the app: neither for its own buttons, nor when it tells pages what its user reads. */
  readonly languages: readonly string[]
  /**
   * Other apps for which `socialSharing.checkAvailability` asks, by their schemes, such as "whatsapp". Phones say of all others
   * that they aren't there.
   */
  readonly otherApps: readonly string[]
  /**
   * What an iPhone tells its user when the app asks for something, by the platform's names. Without one it is an English sentence
   * of `tools/phone/phoneNeeds.ts`.
   */
  readonly reasons?: Readonly<Record<string, string>>
  readonly app: { readonly title: string; readonly header: string }
  /**
   * Whether phones install a version that was built before theirs. Without it, nobody can bring back one with a known fault.
   * Whoever wants to go back builds the old sources anew.
   */
  readonly allowsOlder: boolean
  /** As `tools/phone/phoneNeeds.ts` names them. Every app has cookies and files besides. */
  readonly plugins: readonly string[]
}

/**
 * The database that DATABASE_URL names, and the app in `application.mainDatabase` (see `app/tables/dbVyk.ts`). Its tables change
 * when somebody installs a version, and not when one starts.
 */
export interface OwnDatabase {
  readonly tables: DataModelSchema
  /** Fails if the app couldn't be used with this database. */
  check?(databaseUrl: string, launcherId: string): Promise<void>
  /** Fills a new database, for people who try the app out. Gives lines to print. */
  fill?(databaseUrl: string, place: TrialPlace): Promise<readonly string[]>
}

export interface TrialPlace {
  /** Only the database's owner reads this folder. */
  readonly keptIn: string
  readonly cipherKey: string
  readonly filesFolder: string
}

export const DEFAULT_APP = 'app'

export async function servedApp(folder = DEFAULT_APP): Promise<ServedApp> {
  const file = resolve(folder, 'served.ts')
  const { served } = existsSync(file)
    ? ((await import(pathToFileURL(file).href)) as { served: Partial<ServedApp> })
    : { served: {} }
  const name = basename(resolve(folder))
  return {
    name,
    shortName: served.name ?? name,
    language: 'en',
    colour: '#ffffff',
    icons: { folder: 'shell/icons', ground: '#ffffff' },
    renewal: {
      title: 'Back in a moment',
      text: 'The app is being renewed. This page opens again by itself in a minute.',
    },
    ids: { edition: name, id: name, name, forkID: '', forkChainID: '', projectID: '', branch: '' },
    fonts: [],
    kept: ALL_ICONS,
    losses: {},
    trialSettings: {},
    ...served,
    answers: { ...(served.language?.startsWith('it') ? {} : ENGLISH_ANSWERS), ...served.answers },
  }
}

/** Any icon of the mobile widgets. Those of the newer set, which a theme may ask for, are in `ionic/icons.svg`. */
export const ALL_ICONS = ['ionic/ionicons-common.woff2', 'ionic/ionicons.woff2']

/** Where the app keeps what it stores, unless the setting DATA_DIR names another folder. */
export function dataFolder(app: string): string {
  return app === DEFAULT_APP ? 'data' : join('data/apps', basename(resolve(app)))
}

/** Where the app is built. */
export function buildFolder(app: string): string {
  return app === DEFAULT_APP ? 'dist' : join('dist/apps', basename(resolve(app)))
}
