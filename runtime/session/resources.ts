// Files that come with the app: its named resources, and the translations of its texts.

import { toError } from '../errors/exceptions'
import type { File } from '../fs/file'
import { lastSegment } from '../fs/location'
import { Xml } from '../fs/xml'
import type { Session } from './session'
import { addTranslations } from './translation'

declare module '../application/application' {
  interface Application {
    /** The paths of the app's resources by their names. */
    resMap?: ReadonlyMap<string, string>
    /** The translation files that have been read. None is read twice, not even after a failure. */
    readResources?: Set<string>
  }
}

/** `name`: a resource's name, or the end of its path with "/". */
export function getResourceFile({ application, fs }: Session, name: string): File | null {
  const paths = application.resMap ?? new Map<string, string>()
  const path = name.includes('/')
    ? [...paths.values()].find((known) => known.endsWith(name))
    : paths.get(name)
  return path === undefined ? null : fs.file(lastSegment(path), 'resource')
}

/**
 * Reads translations into a language. Each entry names a text by its id, or by its own words when it has none:
 * `<root><stringlist><id>Ok</id><translation>All right</translation></stringlist></root>`. A file that can't be read
 * changes nothing, and the trace says why.
 */
export async function loadResourceFile(session: Session, url: string, langCode: string): Promise<void> {
  const { application, fs, dttobj } = session
  const read = (application.readResources ??= new Set())
  if (read.has(url)) return
  read.add(url)
  try {
    const file = url.includes('resources/') ? fs.file(lastSegment(url), 'resource') : fs.file(url)
    const texts = translationsIn(await Xml.parse(await file.readAll()))
    addTranslations(application, { [langCode]: Object.fromEntries(texts) })
  } catch (error) {
    dttobj.addWarning('', `The translations ${url} were not read: ${toError(error).message}`)
  }
}

interface TranslationFile {
  readonly root?: {
    readonly stringlist?: readonly { readonly id?: [string]; readonly translation?: [string] }[]
  }
}

function translationsIn(file: unknown): [id: string, text: string][] {
  return ((file as TranslationFile).root?.stringlist ?? []).flatMap(({ id, translation }) =>
    id && translation ? [[id[0], translation[0]]] : [],
  )
}
