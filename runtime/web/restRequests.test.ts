/*
 * Feeds messages of the host into the app and checks two things: what goes back as `rest` answers,
 * and which uploaded files are deleted. Before each test a session S1 with an open form is made,
 * along with a file driver that only notes deletions. The first tests send files through upload()
 * to elements, camera and drop zone; the later ones send requests that are answered in sessions of
 * their own. Deletions and many answers come asynchronously, so the tests sleep or wait before
 * they compare.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { HostRequest } from '../../common/protocol'
import { openSession } from '../../test/support/session'
import type { TestSession } from '../../test/support/session'
import { PATIENCE } from '../../test/support/patience'
import type { FileDriver } from '../fs/driver'
import type { Channel } from '../session/neighbours'
import { input, box, screenOf } from '../view/design'
import { Session } from '../session/session'
import type { AppRequest, ResponseBody } from '../session/answers'
import { processAppMessage } from '../entry/messageIntake'
import { takeChosenFiles } from './uploads'

/**
 * `photo` gets a handler in the tests that need one. `zone` is a plain box until a test gives it
 * the class of a drop zone.
 */
class Form extends screenOf('Form', { photo: input({ type: 'file' }), zone: box() }) {}

let opened: TestSession
let form: Form
let deleted: string[]

beforeEach(() => {
  opened = openSession({ offline: false })
  const { application, session } = opened
  deleted = []
  application.fileDriver = {
    getFilePublicUrl: () => null,
    // Private files have no path here. The `hidden` command further down relies on this to fail.
    getFileFullPath: ({ path, type }) => (type === 'private' ? null : `/files/${path}`),
    fileExists: () => Promise.resolve(true),
    deleteFile: ({ path }) => Promise.resolve(void deleted.push(path)),
  } as Partial<FileDriver> as FileDriver
  // The session gets its start message before the form is shown; upload() then speaks to the same
  // id.
  processAppMessage(application, { sid: 'S1', content: [{ id: 'onStart' }] })
  form = session.show(Form)
})

function upload(query: Record<string, string>, sid = 'S1'): void {
  const files = [{ path: 'a.jpg', type: 'temp', publicUrl: 'http://x/a.jpg', originalName: 'gatto.jpg' }]
  const request: HostRequest = { query: { mode: 'rest', ...query }, files }
  processAppMessage(opened.application, { sid, content: [], request })
}

function answers(): unknown[] {
  return opened.toHost.filter(({ type }) => type === 'rest')
}

test('an upload reaches the element that waits for it, and goes with the session', async () => {
  const names: unknown[] = []
  form.photo.set('onUpload', (files: { originalName: string }[]) => names.push(files[0]?.originalName))
  upload({ msgType: 'input-upload', objId: form.photo.id })
  expect(answers()).toMatchObject([{ sid: 'S1', code: 200 }])
  expect(names).toEqual(['gatto.jpg'])
  // Until here the file has to stay, since the handler may still use it. Only the end of the
  // session deletes it, and the sleep gives the deletion time to run.
  await opened.session.terminate()
  await opened.session.sleep(0)
  expect(deleted).toEqual(['a.jpg'])
})

test('a picture that the user has taken stays among the files of the app', async () => {
  const { application, session } = opened
  const done = (): Promise<null> => Promise.resolve(null)
  // Storing needs more of the driver than the common one offers, so these steps are added and
  // succeed at once.
  const storing = { mkDir: done, createFile: done, askFilePublicUrl: done, write: done, close: done }
  Object.assign(application.fileDriver!, storing, { tempFileName: () => 'new' })
  const take = vi.fn<(picture: unknown) => void>()
  session.device.camera.onUpload = take
  await takeChosenFiles(session, { msgType: 'device-camera' }, [new File(['x'], 'a.PNG')])
  // The new name is made of the folder, the temporary name and the ending of the original, whose
  // capitals are kept.
  expect(take).toHaveBeenCalledWith(
    expect.objectContaining({ path: 'uploaded/new.PNG', originalName: 'a.PNG' }),
  )
  await session.terminate()
  await session.sleep(0)
  expect(deleted).toEqual([])
})

// The cases are functions because `form` doesn't exist yet when this table is built; it is set
// before each test.
test.each<[string, () => void]>([
  ['an unknown session', () => upload({ msgType: 'input-upload', objId: form.photo.id }, 'S9')],
  ['an unknown kind', () => upload({ msgType: 'constructor', objId: form.photo.id })],
  ['an element without a handler', () => upload({ msgType: 'input-upload', objId: form.zone.id })],
  [
    'a disabled element',
    () => {
      form.photo.disabled = true
      upload({ msgType: 'input-upload', objId: form.photo.id })
    },
  ],
  [
    'a hidden element',
    () => {
      // Hides the whole form, not the element: `photo` itself is still visible by its own setting.
      form.visible = false
      upload({ msgType: 'signature-pad', objId: form.photo.id })
    },
  ],
  ['a camera that nobody asked', () => upload({ msgType: 'device-camera' })],
  ['a drop zone that is not there', () => upload({ msgType: 'dropzone' })],
])('an upload for %s is refused and its files are deleted', async (_case, send) => {
  const taken = vi.fn<() => void>()
  // Set for each case, so a refused upload to `photo` can't be explained by a missing handler.
  form.photo.set('onUpload', taken)
  send()
  await opened.session.sleep(0)
  expect(answers()).toMatchObject([{ code: 400, text: 'No file can be uploaded here right now.' }])
  expect(taken).not.toHaveBeenCalled()
  expect(deleted).toEqual(['a.jpg'])
  // The unknown id S9 must not leave a session behind.
  expect([...opened.application.sessionMap.keys()]).toEqual(['S1'])
})

test('files that no session of the app wants are deleted', async () => {
  const { application, session } = opened
  const files = [{ path: 'b.jpg', type: 'temp', publicUrl: 'http://x/b.jpg', originalName: 'b.jpg' }]
  processAppMessage(application, {
    sid: 'new',
    content: [],
    request: { query: { mode: 'rest' }, files },
  })
  // The deletion isn't finished when processAppMessage returns.
  await vi.waitFor(() => expect(deleted).toEqual(['b.jpg']), PATIENCE)
  expect(answers()).toMatchObject([{ sid: 'new', code: 500 }])
  expect([...application.sessionMap.values()]).toEqual([session])
})

test("a request under a phone's id doesn't end the phone's session", () => {
  const { application } = opened
  // Makes the app take the session for one whose other side is a phone, so it isn't a passing
  // session made for a request.
  application.createSync = () => ({ isServer: true }) as Channel
  const phone = application.createSession('phone')
  processAppMessage(application, { sid: 'phone', content: [], request: { query: { mode: 'rest' } } })
  expect(answers()).toMatchObject([{ sid: 'phone', code: 400 }])
  // Compares the object itself: a new session under the same id would not do.
  expect(application.sessionMap.get('phone')).toBe(phone)
})

test('a drop zone gets the list of the stored files', () => {
  form.zone.class = 'DropZone'
  upload({ msgType: 'dropzone' })
  // The answer is compared as text, so the order of the properties counts, as does the underscore
  // before `publicUrl`.
  const file = { path: 'a.jpg', type: 'temp', _publicUrl: 'http://x/a.jpg', originalName: 'gatto.jpg' }
  expect(answers()).toMatchObject([{ code: 200, text: JSON.stringify([file]) }])
})

test("the app's own interface answers in a session of its own, which ends with the answer", async () => {
  const { application } = opened
  // Sessions that the app creates from now on are of this class. S1 is already there and stays as
  // it is.
  application.classes.register(
    'Session',
    class extends Session {
      override async onCommand({ query }: AppRequest): Promise<void> {
        // Lets the answer come after onCommand has given back its promise, so the session must
        // wait for it.
        await this.sleep(0)
        if (query?.cmd === 'fail') throw new Error('no such order')
        this.sendResponse(200, answersByCommand(this)[query?.cmd ?? '']!, { 'x-a': 'b' })
      }
    },
  )
  const log = vi.spyOn(application, 'log').mockReturnValue()
  // All six are sent without waiting for one another, each under its own id, so their sessions
  // exist side by side.
  for (const cmd of ['text', 'record', 'bytes', 'file', 'hidden', 'fail'])
    processAppMessage(application, { sid: cmd, content: [], request: { query: { mode: 'rest', cmd } } })
  await vi.waitFor(() => expect(answers()).toHaveLength(6), PATIENCE)
  const options = { headers: { 'x-a': 'b' } }
  // The bytes 255 and 0 travel as base64: their bits give the groups 63, 48 and 0, which are `/`,
  // `w` and `A`, and `=` fills up. The record gets its content type in addition to the given
  // header.
  expect(answers()).toMatchObject([
    { sid: 'text', code: 200, text: 'ciao', options },
    {
      sid: 'record',
      code: 200,
      text: '{"total":3}',
      options: { headers: { 'content-type': 'application/json', 'x-a': 'b' } },
    },
    { sid: 'bytes', code: 200, text: '/wA=', options: { ...options, type: 'buffer' } },
    { sid: 'file', code: 200, text: '/files/a.pdf', options: { ...options, type: 'file' } },
    { sid: 'hidden', code: 500 },
    { sid: 'fail', code: 500, text: 'no such order' },
  ])
  expect([...application.sessionMap.keys()]).toEqual(['S1'])
  // One entry each for `hidden` and `fail`.
  expect(log).toHaveBeenCalledTimes(2)
})

function answersByCommand({ fs }: Session): Record<string, ResponseBody> {
  return {
    text: 'ciao',
    record: { total: 3 },
    bytes: new Uint8Array([255, 0]),
    file: fs.file('a.pdf'),
    hidden: fs.file('a.pdf', 'private'),
  }
}

const ASKED = { method: 'GET', url: '/odata', headers: {}, origin: 'http://x' }

test('a program is answered by the service for documents, and a failure after its answer is not passed over', async () => {
  const { application } = opened
  const log = vi.spyOn(application, 'log').mockReturnValue()
  // Fails only after the answer is out. The caller keeps its 200, so the log is the one place
  // where the failure shows.
  application.answerProgram = async (session, { asked }) => {
    session.sendResponse(200, asked!.url)
    throw new Error('not all was saved')
  }
  processAppMessage(application, { sid: 'program', content: [], request: { asked: ASKED } })
  await vi.waitFor(() => expect(log).toHaveBeenCalled(), PATIENCE)
  expect(log.mock.calls.map(([, message]) => message)).toEqual([expect.stringContaining('not all was saved')])
  expect(answers()).toMatchObject([{ sid: 'program', code: 200, text: '/odata' }])
})

test('a request that nobody answers does not keep its session', async () => {
  // Has to come before the message, so that the time limit is set with the false clock. Only these
  // two functions are replaced.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { application } = opened
  application.classes.register(
    'Session',
    class extends Session {
      override onCommand(): void {}
    },
  )
  processAppMessage(application, { sid: 'forgotten', content: [], request: { query: { mode: 'rest' } } })
  // The asynchronous form also lets promises run between the timers, which the end of the session
  // needs.
  await vi.advanceTimersByTimeAsync(60_000)
  vi.useRealTimers()
  expect(answers()).toMatchObject([{ sid: 'forgotten', code: 504 }])
  expect(application.sessionMap.has('forgotten')).toBe(false)
})
