// Pictures of testers' screens. Anybody who knows the address may see one, so nobody can guess it, and none stays for ever.

import { generateUID36 } from '../../common/ids'
import { File } from '../fs/file'
import type { FS } from '../fs/fs'
import { lastSegment } from '../fs/location'

const FOLDER = 'feedback'
/** They show what somebody had on his screen. By then the failure is mended, or nobody cares. */
export const PICTURE_DAYS = 90
const DAY = 86_400_000
/** In bytes. */
const LARGEST = 5 * 1024 * 1024
/** How files of these kinds begin. What their names say doesn't count. */
const KINDS = [
  ['png', /^\x89PNG\r\n/],
  ['jpg', /^\xFF\xD8\xFF/],
  ['webp', /^RIFF....WEBP/s],
] as const

/** Which kind of picture the file holds, if it is one. */
export async function kindOf(upload: File): Promise<string | undefined> {
  const content = (await upload.length()) <= LARGEST ? await upload.readContent() : new Uint8Array()
  const beginning = String.fromCharCode(...content.slice(0, 12))
  return KINDS.find(([, pattern]) => pattern.test(beginning))?.[0]
}

/** Moves the uploaded picture to its lasting place. Fails for anything else than a picture. */
export async function keepPicture(upload: File): Promise<File> {
  const { fs } = upload
  const kind = await kindOf(upload)
  if (!kind) throw new Error('This is no picture')
  await fs.directory(FOLDER).create()
  await upload.rename(fs.file(`${FOLDER}/${generateUID36()}.${kind}`))
  return upload
}

/** `address`: as the ticket holds it. */
export async function removePicture(fs: FS, address: string): Promise<void> {
  await fs.file(`${FOLDER}/${lastSegment(address)}`).removeIfThere()
}

export async function removeOldPictures(fs: FS, now = Date.now()): Promise<void> {
  const folder = fs.directory(FOLDER)
  if (!(await folder.exists())) return
  for (const picture of await folder.list())
    if (picture instanceof File && (await picture.dateTime()).getTime() < now - PICTURE_DAYS * DAY)
      await picture.removeIfThere()
}
