// Pictures and documents of records: a shop's photo, a product's leaflet, an app's logo. They lie in a folder for each
// app and kind of record; the record itself holds only the name.

import { generateUID36 } from '../../../common/ids'
import { folderOf, lastSegment } from '../../runtime'
import type { File, Session } from '../../runtime'
import { dbVyk } from '../DBVyk/dbVyk'
import { vlPathFiles } from '../valueLists/app'
import type { ListOperations } from '../../lists/valueList'

export type RecordKind = Exclude<keyof typeof vlPathFiles, keyof ListOperations>

type Name = string | null | undefined

const ROOT = 'filesApp/'

/** The address of a record's file below the one that the cloud publishes all files under; empty for none. */
export function recordFileAddress(kind: RecordKind, idApp: Name, name: Name): string {
  return pathOf(kind, idApp, name).split('/').map(encodeSegment).join('/')
}

/** For code of the cloud: the files of the records of one kind that an app has. */
export class RecordFiles {
  constructor(
    private readonly session: Session,
    private readonly kind: RecordKind,
    private readonly idApp: Name,
  ) {}

  /** Keeps a copy of the file, as of an upload, and gives the name for the record. It goes if the record isn't stored. */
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

  /** The name of a copy for another record; empty where there is no such file. */
  async copy(name: Name): Promise<string> {
    const file = this.find(name)
    return file && (await file.exists()) ? this.store(file) : ''
  }

  /** Removes the files once the change of their record is stored. */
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

/** Names come from records, and lead nowhere else: only their last segment counts. */
function pathOf(kind: RecordKind, idApp: Name, name: Name): string {
  const [app, file] = [idApp, name].map((text) => lastSegment(text ?? ''))
  const isBare = (text: string | undefined): boolean => text !== undefined && !/^\.{0,2}$/.test(text)
  return isBare(app) && isBare(file) ? `${ROOT}${app}/${vlPathFiles[kind]}${file}` : ''
}

/** Also without the signs that would end a style's url('…'). */
function encodeSegment(segment: string): string {
  return encodeURIComponent(segment).replace(/['()]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)
}
