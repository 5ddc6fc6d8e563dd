/*
 * Drives RestRequests with fake workers, and the tests themselves hand in the answers of the
 * application. Where the order or content of messages counts, request and response are fakes too.
 * Where an answer must fail to go out, a real server and fetch are used, because Node's own check
 * of headers causes the failure.
 */
import { mkdtemp, open, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { RestAnswer } from '../../common/hostProtocol'
import { RestRequests } from './restRequests'
import type { TemporaryFiles } from './temporaryFiles'
import { Uploads } from './uploads'
import type { AppWorker } from '../processes/worker'
import type { WorkerPool } from '../processes/workerPool'

/**
 * Keeps the state that RestRequests looks at: headersSent decides whether a text can still go out,
 * writableEnded whether the request has been answered already.
 */
class FakeResponse {
  headersSent = false
  writableEnded = false
  received = ''

  writeHead(): this {
    this.headersSent = true
    return this
  }

  end(text: string): void {
    this.writableEnded = true
    this.received = text
  }
}

afterEach(() => void vi.useRealTimers())

test('an answer that comes after its request gave up does not go to the next request', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // True means that the message went out. With false the request would get a 503 at once, and
  // nothing would time out.
  const worker = { send: () => true } as Partial<AppWorker> as AppWorker
  const uploads = new Uploads({ files: {} as TemporaryFiles, publicUrl: '', limit: 1000 })
  const requests = new RestRequests({} as WorkerPool, () => worker, uploads, '/app')
  const ask = async (): Promise<FakeResponse> => {
    const response = new FakeResponse()
    const request = Object.assign(Readable.from([]), { headers: {} }) as unknown as IncomingMessage
    await requests.handle(request, response as unknown as ServerResponse, new URLSearchParams('sid=S1'), '')
    return response
  }
  const first = await ask()
  // This is the whole time that an answer may take. The sender gets a 504, but the entry stays in
  // the queue of S1.
  vi.advanceTimersByTime(60_000)
  expect(first.received).toContain('non ha risposto in tempo')
  const second = await ask()
  // Takes the place of the first request and is dropped, since that response has ended.
  requests.answer('S1', { code: 200, text: 'first' })
  expect(second.received).toBe('')
  requests.answer('S1', { code: 200, text: 'second' })
  expect(second.received).toBe('second')
})

test('the application reads an address as the host does, also when a name comes twice', async () => {
  // With false the request is answered as lost right away, which also clears its timer.
  const send = vi.fn(() => false)
  const workers = { leastBusy: () => ({ send }) } as unknown as WorkerPool
  const uploads = new Uploads({ files: {} as TemporaryFiles, publicUrl: '', limit: 1000 })
  const request = Object.assign(Readable.from([]), { headers: {} }) as unknown as IncomingMessage
  // Reversed, the pairs are mode=x and mode=rest, and the last one wins in Object.fromEntries:
  // rest.
  const query = new URLSearchParams('mode=rest&mode=x')
  await new RestRequests(workers, () => undefined, uploads, '/app').handle(
    request,
    new FakeResponse() as unknown as ServerResponse,
    query,
    '',
  )
  expect(send).toHaveBeenCalledWith(
    expect.objectContaining({ request: expect.objectContaining({ query: { mode: 'rest' } }) }),
  )
})

/** The status that somebody gets who asks, when the application answers so. */
async function answered(answer: RestAnswer, fileRoot = '/app'): Promise<number> {
  const send = (): boolean => {
    setImmediate(() => requests.answer('S1', answer))
    return true
  }
  const uploads = new Uploads({ files: {} as TemporaryFiles, publicUrl: '', limit: 1000 })
  const requests = new RestRequests(
    {} as WorkerPool,
    () => ({ send }) as unknown as AppWorker,
    uploads,
    fileRoot,
  )
  const server = createServer((request, response) => {
    const query = new URLSearchParams('sid=S1')
    requests.handle(request, response, query, '').catch(() => response.destroy())
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await vi.waitFor(() => expect(server.listening).toBe(true))
  const { port } = server.address() as AddressInfo
  return (await fetch(`http://127.0.0.1:${port}`)).status
}

test.each([undefined, 'buffer'] as const)(
  'whoever asks gets an answer, also when the one of the application can’t be sent (%s)',
  async (type) => {
    // The curly apostrophe lies outside Latin-1, so writeHead throws; the ù alone would pass. No
    // header has gone out by then, so a 500 still can.
    const headers = { 'content-disposition': 'attachment; filename="Menù d’estate.csv"' }
    expect(await answered({ code: 200, text: '', options: { type, headers } })).toBe(500)
  },
)

test('a file that can’t be sent is closed', async () => {
  const fileRoot = await mkdtemp(join(tmpdir(), 'answers-'))
  onTestFinished(() => rm(fileRoot, { recursive: true }))
  const text = join(fileRoot, 'menu.csv')
  const handle = await open(text, 'w')
  await handle.close()
  // Node doesn't export the class of file handles, so its prototype comes from a handle. The spy
  // still calls the real stat, and keeps the handle that sendFile opened.
  const stat = vi.spyOn(Object.getPrototypeOf(handle) as typeof handle, 'stat')
  onTestFinished(() => stat.mockRestore())
  const headers = { 'content-disposition': 'attachment; filename="Menù d’estate.csv"' }
  // sendFile closes the file before its error leads to the 500, so the handle can be checked as
  // soon as the status is here.
  const status = await answered({ code: 200, text, options: { type: 'file', headers } }, fileRoot)
  expect(status).toBe(500)
  // A closed one has no number any more.
  expect(stat.mock.contexts).toMatchObject([{ fd: -1 }])
})
