// The page's storage for files, each known by its path from the root. The file driver uses nothing else of the browser,
// so that another kind of storage can replace this one.

export interface StoredEntry {
  /** From the storage's root, without a leading "/". */
  path: string
  isFile: boolean
}

export interface EntryStore {
  kind(path: string): Promise<'file' | 'directory' | null>
  /** A snapshot of the file's content. */
  read(path: string): Promise<Blob & { readonly lastModified: number }>
  /** Creates the file or empties it; its folder must exist. */
  create(path: string): Promise<void>
  write(path: string, data: Blob, position: number): Promise<void>
  /** Creates one folder below an existing one; an existing folder is fine. */
  createFolder(path: string): Promise<void>
  list(path: string): Promise<StoredEntry[]>
  /** The target's folder must exist. A file there is replaced. */
  move(path: string, target: string): Promise<void>
  copy(path: string, target: string): Promise<void>
  remove(path: string): Promise<void>
  removeFolder(path: string): Promise<void>
}
