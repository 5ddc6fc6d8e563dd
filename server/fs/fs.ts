// A session's view of the file system: the driver of the place where the code runs, shared by all sessions, and
// the session's own temporary files.

import { Directory } from './directory'
import type { FileDriver } from './driver'
import { File } from './file'
import { internalType } from './location'
import type { LocationType } from './location'
import { Url } from './url'

export class FS {
  /** In order of creation. They go when the session ends, unless they have moved to a lasting place. */
  readonly tempFiles = new Set<File>()

  constructor(
    readonly driver: FileDriver,
    /** Where the page fetches the app's resources from; the server reads them from its disk. */
    readonly resourceOrigin: string | null = null,
  ) {}

  file(path: string, type?: LocationType | null, publicUrl?: string): File {
    return new File(this, path, type, publicUrl)
  }

  directory(path: string, type?: LocationType | null): Directory {
    return new Directory(this, path, type)
  }

  url(url: string): Url {
    return new Url(this, url)
  }

  /** To be told of each file that came into being or moved here: a temporary one belongs to the session. */
  track(file: File): void {
    if (file.type === internalType.temp) this.tempFiles.add(file)
    else this.tempFiles.delete(file)
  }

  /** Removes the session's temporary files side by side; the first failure is reported after all were tried. */
  async deleteTempFiles(): Promise<void> {
    const files = [...this.tempFiles]
    this.tempFiles.clear()
    const removals = await Promise.allSettled(files.map((file) => file.removeIfThere()))
    const failed = removals.find((removal) => removal.status === 'rejected')
    if (failed) throw failed.reason
  }
}
