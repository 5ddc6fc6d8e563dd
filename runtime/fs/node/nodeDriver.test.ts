/*
 * Exercises the driver through FS, File and Directory on a real disk. Each test gets a new root
 * folder, driver and session, and the folder is removed afterwards, so tests share no files.
 * Content is mostly put there with `written`, and the results are read back through the same
 * objects or directly from the disk, where permanent files lie under "files" in the root.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Unzip, zipSync } from 'fflate'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { stringToBuffer } from '../../../common/buffers'
import { FS } from '../fs'
import { NodeDriver } from './nodeDriver'

let root: string
let driver: NodeDriver
let fs: FS

beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'files-'))
  driver = new NodeDriver({ rootPath: root, publicUrl: 'http://host/app' })
  fs = new FS(driver)
})

afterEach(() => rm(root, { recursive: true, force: true }))

/**
 * Closes the file as well, so the content is complete and no handle stays open when a test goes
 * on. A temporary file also joins the session's list.
 */
async function written(path: string, content: string | Uint8Array, type?: 'temp' | 'private'): Promise<void> {
  const file = fs.file(path, type)
  await file.create()
  await file.write(content)
  await file.close()
}

test('a file is read in blocks and lines, and goes on at its end', async () => {
  await written(
    'a.txt',
    Uint8Array.from({ length: 10 }, (_value, i) => 48 + i),
  )
  const file = fs.file('a.txt')
  await file.open()
  // The position goes from 0 to 4 and then to 8. The read with an offset starts at byte 1 instead,
  // and the one at byte 10, the end of the ten digits, finds nothing and gives null.
  expect(await file.read(4)).toEqual(stringToBuffer('0123'))
  expect(await file.read(4)).toEqual(stringToBuffer('4567'))
  expect(await file.read(2, 1)).toEqual(stringToBuffer('12'))
  expect(await file.read(5, 10)).toBeNull()
  await expect(file.read(-1)).rejects.toThrow('Length must be greater than 0')
  await file.close()
  await file.append()
  await file.write('\nperché\r\n\nend')
  // Takes two bytes from index 1, "BC", and puts them at position 0. They replace "01" although
  // the file was opened for appending.
  await file.write(Uint8Array.of(65, 66, 67, 68), 1, 2, 0)
  await file.close()
  await file.open()
  const lines: string[] = []
  await file.readLine((line) => lines.push(line))
  // Both "\n" and "\r\n" end a line, the empty line counts, and the last one needs no line end.
  expect(lines).toEqual(['BC23456789', 'perché', '', 'end'])
  // Breaking from within the callback ends the reading early, and the promise still resolves.
  await file.readLine(() => file.break())
  await file.close()
  await file.create()
  await file.write({ name: 'perché' })
  await file.close()
  expect(await file.readAll()).toBe('{"name":"perché"}')
})

// The UTF-8 file begins with the byte order mark EF BB BF before "Nome;". In windows-1252 there is
// no mark, and "€" is the single byte 80.
test.each([
  ['utf-8', 'efbbbf4e6f6d653b'],
  ['windows-1252', '4e6f6d653b80'],
])('a list in %s is written and read as a spreadsheet does it', async (encoding, start) => {
  const file = fs.file('list.csv')
  await file.create(encoding)
  await file.write('Nome;€\ncaffè;1')
  await file.close()
  expect((await readFile(join(root, 'files/list.csv'))).toString('hex')).toMatch(start)
  // The same File object is used throughout, and the text comes back without the mark.
  expect(await file.readAll()).toBe('Nome;€\ncaffè;1')
  await file.open()
  const lines: string[] = []
  await file.readLine((line) => lines.push(line))
  await file.close()
  expect(lines).toEqual(['Nome;€', 'caffè;1'])
})

test('no path leaves its place, and resources are only read', async () => {
  // The folder "resources" is there already: making the driver was enough.
  await writeFile(join(root, 'resources/logo.svg'), 'logo')
  await written('x.txt', 'secret', 'private')
  expect(await fs.file('../resources/logo.svg').readAll()).toBe('logo')
  await expect(fs.file('../resources/logo.svg').create()).rejects.toThrow('Invalid path')
  await expect(fs.file('logo.svg', 'resource').remove()).rejects.toThrow('Invalid path')
  // Private files lie in a folder inside the permanent one, so this permanent path would lead to
  // the same place on the disk. It has to be refused.
  await expect(fs.file('private/x.txt').readAll()).rejects.toThrow('Invalid path')
  expect(fs.file('x.txt', 'private').publicUrl).toBeNull()
  expect(await fs.file('x.txt', 'private').readAll()).toBe('secret')
  expect((await fs.directory('').list(5)).map((entry) => entry.path)).toEqual([])
  // This entry doesn't climb out of the folder. It is refused because, unpacked into the permanent
  // root, it would land in the private folder.
  await written('archive.zip', zipSync({ 'private/x.txt': Uint8Array.of(1) }))
  await expect(fs.file('archive.zip').unzip('')).rejects.toThrow('Invalid newPath')
  await expect(fs.directory('').rename('elsewhere')).rejects.toThrow('Invalid old path')
  // Removing the root of a location type empties it but spares the folders of the other types, as
  // the last two lines show.
  await fs.directory('').remove()
  expect(await fs.file('archive.zip').exists()).toBe(false)
  expect(await fs.file('x.txt', 'private').readAll()).toBe('secret')
})

test('an archive takes pictures as they are, and can be read while it arrives', async () => {
  await written('photo.JPG', new Uint8Array(300_000))
  const bytes = await (await fs.file('photo.JPG').zip()).readContent()
  // 300,000 zero bytes would shrink to very little if they were compressed. A larger archive
  // proves that the picture, recognised despite its capital letters, was stored as it is.
  expect(bytes.length).toBeGreaterThan(300_000)
  const methods: number[] = []
  new Unzip(({ compression }) => void methods.push(compression)).push(bytes, true)
  // Only a deflated entry says itself where it ends.
  expect(methods).toEqual([8])
})

test('a folder travels through an archive whole, and hostile archives change nothing outside it', async () => {
  await fs.directory('docs/sub/empty').create()
  await written('docs/sub/a.txt', 'a')
  await written('docs/b.bin', new Uint8Array(300_000).fill(7))
  const archive = await fs.directory('docs').zip()
  await archive.unzip('out')
  expect(await readFile(join(root, 'files/out/b.bin'))).toHaveLength(300_000)
  expect((await fs.directory('out').list(3)).map((entry) => entry.path)).toEqual([
    'out/b.bin',
    'out/sub',
    'out/sub/a.txt',
    'out/sub/empty',
  ])
  for (const name of ['../evil.txt', '/tmp/evil.txt', 'x/../../evil.txt']) {
    await written('evil.zip', zipSync({ [name]: Uint8Array.of(1) }))
    await expect(fs.file('evil.zip').unzip('target')).rejects.toThrow()
  }
  // The folder itself exists, because `unzip` makes it before it looks at the entries, but nothing
  // was unpacked into it.
  expect(await readdir(join(root, 'files/target'))).toEqual([])
  expect(await readdir(root)).toEqual(['files', 'resources'])
})

test('each session removes its own temporary files only', async () => {
  // Shares the driver but has its own `tempFiles`, and only that list decides what a session
  // deletes.
  const other = new FS(driver)
  const kept = other.file('kept', 'temp')
  await kept.create()
  await kept.close()
  await written('gone', 'x', 'temp')
  await fs.deleteTempFiles()
  expect(await fs.file('gone', 'temp').exists()).toBe(false)
  expect(await kept.exists()).toBe(true)
})

test('a file goes with the session exactly when it lies among the temporary ones', async () => {
  const name = 'photo.jpg'
  await written(name, 'x', 'temp')
  await written('draft', 'x')
  // "draft" is permanent and isn't listed, so the first entry of the set is the picture.
  const [upload] = fs.tempFiles
  await fs.directory('logos').create()
  await upload!.rename(fs.directory('logos'))
  // The opposite move: a permanent file becomes temporary, and from now on is deleted with the
  // session.
  await fs.file('draft').rename(fs.directory('', 'temp'))
  await fs.file('draft', 'temp').copy('copy')
  await fs.file('draft', 'temp').zip()
  const sent = fs.file('sent', 'temp')
  await fs.file('draft', 'temp').put(sent)
  expect(fs.tempFiles).toContain(sent)
  await fs.deleteTempFiles()
  expect(await fs.file(`logos/${name}`).exists()).toBe(true)
  // An empty list shows that the archive made by `zip` and the target of `put` were listed too,
  // and not only the moved draft.
  expect((await fs.directory('', 'temp').list()).map(({ path }) => path)).toEqual([])
})

test('a copy onto itself and a failed copy leave the content alone', async () => {
  await written('a.txt', 'content')
  await fs.file('a.txt').copy('a.txt')
  // Normalised, this is "a.txt" again, so the file is copied onto itself under a different
  // spelling.
  await fs.file('a.txt').copy('./x/../a.txt')
  await expect(fs.file('missing').copy('a.txt')).rejects.toThrow("doesn't exist")
  expect(await fs.file('a.txt').readAll()).toBe('content')
})

test('encrypted files come back byte for byte, and a wrong key changes nothing', async () => {
  // Every byte value from 0 to 255 occurs, so any passage through text that isn't reversible would
  // show.
  const content = Uint8Array.from({ length: 1000 }, (_value, i) => i % 256)
  await written('folder.bin', content)
  const file = fs.file('folder.bin')
  const key = 'a key that reaches past the vector'
  await file.encrypt(key)
  expect((await stat(join(root, 'files/folder.bin'))).size).toBe(1344)
  await expect(file.decrypt(key.toUpperCase())).rejects.toThrow()
  await file.decrypt(key)
  expect(await file.readContent()).toEqual(content)
  // Neither the encryption nor the failed attempt leaves a half-written file beside the real one.
  expect(await readdir(join(root, 'files'))).toEqual(['blobs', 'folder.bin', 'private', 'temp'])
})
