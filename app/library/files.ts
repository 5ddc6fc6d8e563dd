// Small operations on files that several parts of the back office need.

import { generateUID36 } from '../../common/ids'
import { lastSegment } from '../../runtime'
import type { File, Session } from '../../runtime'

/** Moves a file into a folder, which is made when it isn't there. The file stays where it is if that fails. */
export async function moveFiles(session: Session, objFile: File, pathFile: string): Promise<void> {
  const folder = session.fs.directory(pathFile)
  await folder.create()
  const names = [...folder.path.split('/'), lastSegment(objFile.path)]
  const target = session.fs.file(names.filter(Boolean).join('/'))
  // Otherwise a file that is there already would be removed.
  if (target.type === objFile.type && target.path === objFile.path) return
  // Phones have no other way, and no large files.
  if (session.runsLocally()) await target.writeContent(await objFile.readContent())
  else await objFile.put(target)
  await objFile.remove()
}

/** Stores a picture under a new name, which it gives. Empty when that fails. */
export async function createFileFromBlob(
  session: Session,
  folderName: string,
  buffer: ArrayBuffer | Uint8Array,
): Promise<string> {
  const name = `${generateUID36()}.png`
  try {
    await session.fs.directory(folderName).create()
    await session.fs.file(`${folderName}/${name}`).writeContent(buffer)
    return name
  } catch (error) {
    session.dttobj.addWarning('', `ECCEZIONE: ${error instanceof Error ? error.message : String(error)}`)
    return ''
  }
}
