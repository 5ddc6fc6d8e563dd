// Pictures and documents of records: a shop's photo, a product's leaflet, an app's logo. There is a folder for each app
// and kind of record. The record only has the name of the file.

import { generateUID36 } from '../../common/ids'
import { folderOf, lastSegment } from '../../runtime'
import type { File, ListOperations, Session } from '../../runtime'
import { dbVyk } from '../tables/dbVyk'
import { vlPathFiles } from '../valueLists/app'

export type RecordKind = Exclude<keyof typeof vlPathFiles, keyof ListOperations>

type Name = string | null | undefined

const ROOT = 'filesApp/'

/** The address of a record's file, relative to the cloud's address for files. Empty when the record has none. */
export function recordFileAddress(kind: RecordKind, idApp: Name, name: Name): string {
  return pathOf(kind, idApp, name).split('/').map(encodeSegment).join('/')
}

/** The files of one kind of record in an app. Only for code that runs on the cloud. */
export class RecordFiles {
  constructor(
    private readonly session: Session,
    private readonly kind: RecordKind,
    private readonly idApp: Name,
  ) {}

  /**
   * Stores a copy of the file, for example after an upload, and gives the name for the record. The copy is deleted if
   * the record isn't stored.
   */
  async store(file: File): Promise<string> {
    const extension = file.extension()
    const name = generateUID36() + (extension && `.${extension}`)
    const target = this.find(name)
    if (!target) throw new Error('Only an app has files')
    const database = dbVyk(this.session)
    if (database.isInTransaction())
      database.onTransactionEnd((isStored) => (isStored ? undefined : target.removeIfThere()))
    await this.session.fs.directory(folderOf(target.path)).create()
    try {
      await file.put(target)
    } catch (error) {
      await target.removeIfThere()
      throw error
    }
    return name
  }

  /** Copies a file for another record and gives the new name. Empty when there is no such file. */
  async copy(name: Name): Promise<string> {
    const file = this.find(name)
    return file && (await file.exists()) ? this.store(file) : ''
  }

  /** Deletes the files once the change of their record is stored. */
  remove(...names: Name[]): void {
    const files = names.flatMap((name) => this.find(name) ?? [])
    if (files.length > 0)
      dbVyk(this.session).afterCommit(() => Promise.all(files.map((file) => file.removeIfThere())))
  }

  private find(name: Name): File | undefined {
    const path = pathOf(this.kind, this.idApp, name)
    return path ? this.session.fs.file(path) : undefined
  }
}

/** Only the last part of a name is used. So a name in a record can't lead to other folders. */
function pathOf(kind: RecordKind, idApp: Name, name: Name): string {
  const [app, file] = [idApp, name].map((text) => lastSegment(text ?? ''))
  const isBare = (text: string | undefined): boolean => text !== undefined && !/^\.{0,2}$/.test(text)
  return isBare(app) && isBare(file) ? `${ROOT}${app}/${vlPathFiles[kind]}${file}` : ''
}

/** Also encodes the characters that would end url('…') in a style. */
function encodeSegment(segment: string): string {
  return encodeURIComponent(segment).replace(/['()]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)
}
