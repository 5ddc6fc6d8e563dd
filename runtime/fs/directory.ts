import type { File } from './file'
import type { FS } from './fs'
import { folderOf, internalType, lastSegment, normalizePath } from './location'
import type { LocationType } from './location'

/** A folder of the app; it need not exist yet. The empty path is the root of its location type. */
export class Directory {
  type: LocationType
  private normalizedPath = ''

  constructor(
    readonly fs: FS,
    path: string,
    type?: LocationType | null,
  ) {
    this.type = type || internalType.permanent
    this.path = path.endsWith('/') ? path.slice(0, -1) : path
  }

  get path(): string {
    return this.normalizedPath
  }

  set path(path: string) {
    this.normalizedPath = normalizePath(path)
  }

  name(): string {
    return lastSegment(this.path)
  }

  /** Creates the folder with every missing level above it. */
  create(): Promise<void> {
    return this.fs.driver.mkDir(this)
  }

  exists(): Promise<boolean> {
    return this.fs.driver.dirExists(this)
  }

  /** Moves into the folder when the text ends with "/", renames within the parent otherwise. */
  async rename(target: string | Directory): Promise<void> {
    const moved = typeof target === 'string' ? this.fs.directory(this.renamedPath(target), this.type) : target
    this.fs.mustOwn(moved)
    await this.fs.driver.renameObject(this, moved)
    this.path = moved.path
    this.type = moved.type
  }

  async copy(newPath: string): Promise<Directory> {
    const copy = this.fs.directory(newPath, this.type)
    await this.fs.driver.copyDir(this, copy)
    return copy
  }

  /** What is in the folder and in `depth` levels below it, ordered by path. */
  async list(depth = 0): Promise<(File | Directory)[]> {
    const found = await this.fs.driver.readDirectory(this, depth)
    return [...found]
      .sort((one, other) => (one.path < other.path ? -1 : 1))
      .map(({ path, isFile }) =>
        isFile ? this.fs.file(path, this.type) : this.fs.directory(path, this.type),
      )
  }

  async zip(): Promise<File> {
    const zipFile = this.fs.file(`${this.path}.zip`, this.type)
    await this.fs.driver.zipDirectory(this, zipFile)
    this.fs.track(zipFile)
    return zipFile
  }

  /** Removes the folder with its content; a missing one counts as removed. */
  remove(): Promise<void> {
    return this.fs.driver.removeDirRecursive(this)
  }

  getDebugInfo(): Record<string, unknown> {
    return { _class: 'Directory', path: this.path, type: this.type }
  }

  private renamedPath(target: string): string {
    return target.endsWith('/') ? target + this.name() : folderOf(this.path) + target
  }
}
