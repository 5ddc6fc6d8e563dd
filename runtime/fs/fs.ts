// The file system as a session sees it: the driver, which all sessions share, and the session's own temporary files.

import { Directory } from './directory'
import type { FileDriver } from './driver'
import { File } from './file'
import { internalType } from './location'
import type { LocationType } from './location'
import { Url } from './url'

export class FS {
  /**
   * The files in the order in which they were made. They are deleted with the session, unless they have moved to a
   * lasting place.
   */
  readonly tempFiles = new Set<File>()

  constructor(
    readonly driver: FileDriver,
    /** The page fetches the app's resources from this address. The server reads them from its disk. */
    readonly resourceOrigin: string | null = null,
  ) {}

  /**
   * Whoever has its address can read a file on the cloud. One of the type "private" has none: nobody gets it but from the
   * app's own operations.
   */
  file(path: string, type?: LocationType | null, publicUrl?: string): File {
    return new File(this, path, type, publicUrl)
  }

  directory(path: string, type?: LocationType | null): Directory {
    return new Directory(this, path, type)
  }

  url(url: string): Url {
    return new Url(this, url)
  }

  /** Another file system has other files under the same paths. */
  mustOwn({ fs, path }: File | Directory): void {
    const { place } = this.driver
    const isSame = fs.driver === this.driver || (place !== undefined && fs.driver.place === place)
    if (!isSame) throw new Error(`${path} belongs to another file system, which only "put" reaches`)
  }

  /** Must be called for each file that is made or moved here: a temporary one belongs to the session. */
  track(file: File): void {
    if (file.type === internalType.temp) this.tempFiles.add(file)
    else this.tempFiles.delete(file)
  }

  /** Removes all temporary files of the session. Fails afterwards with the first failure, if there was one. */
  async deleteTempFiles(): Promise<void> {
    const files = [...this.tempFiles]
    this.tempFiles.clear()
    const removals = await Promise.allSettled(files.map((file) => file.removeIfThere()))
    const failed = removals.find((removal) => removal.status === 'rejected')
    if (failed) throw failed.reason
  }
}
