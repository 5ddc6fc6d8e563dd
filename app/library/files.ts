// Small operations on files that several parts of the back office need.

import { generateUID36 } from '../../common/ids'
import { lastSegment } from '../../runtime'
import type { File, Session } from '../../runtime'

/** Moves a file into a folder, which is made when it isn't there. The file stays where it is if that fails. */
export async function moveFiles(session: Session, objFile: File, pathFile: string): Promise<void> {
  await session.fs.directory(pathFile).create()
  await objFile.put(session.fs.file(`${pathFile}/${lastSegment(objFile.path)}`))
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
