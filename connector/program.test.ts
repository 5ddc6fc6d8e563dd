import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CONNECTOR_NAME, openConnector } from '../test/support/connectors'
import type { ConnectorLink } from '../test/support/connectors'
import { startProgram } from '../test/support/program'
import type { Program } from '../test/support/program'
import { openSession } from '../test/support/session'
import type { TestSession } from '../test/support/session'
import { buildConnector } from '../tools/build/buildConnector'
import { readConfiguration } from './configuration'

const ADMIN = { key: 'only-the-owner-knows-this' }

let folder: string
let program: Program
let link: ConnectorLink
let cloud: TestSession

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'program-'))
  const [script, file] = [join(folder, 'connector.mjs'), join(folder, 'connector.json')]
  await buildConnector(script)
  link = await openConnector({ adminKey: ADMIN.key, folders: { one: { path: '.' } } }, (settings) => {
    const written = writeFile(file, JSON.stringify(settings)).then(
      () => (program = startProgram(process.execPath, [script, file])),
    )
    return { stop: async () => (await written).stop() }
  })
  cloud = openSession({ offline: false })
  link.serve(cloud.application)
})
afterAll(async () => {
  await link.stop()
  await rm(folder, { recursive: true })
})

const folders = (): Promise<unknown> =>
  cloud.application.hostQuestions.pingCloudConnector(cloud.session, CONNECTOR_NAME)

test('only the owner changes what the cloud may use, and only to something that works', async () => {
  const { hostQuestions } = cloud.application
  const change = (configuration: object, options = ADMIN): Promise<unknown> =>
    hostQuestions.changeCloudConnectorConfig(cloud.session, CONNECTOR_NAME, { ...configuration }, options)
  expect(await hostQuestions.listCloudConnectors(cloud.session)).toEqual([CONNECTOR_NAME])
  const all = { folders: { all: { path: '/' } } }
  await expect(change(all, { key: 'wrong' })).rejects.toThrow("This isn't the key")
  await expect(change({ databases: { a: { kind: 'paper', address: '' } } })).rejects.toThrow(
    'must be one of these',
  )
  expect(await folders()).toMatchObject({ folders: ['one'] })
  await link.rejoinsAfter(() => change({ ...all, name: 'other', cloud: 'https://elsewhere.test' }))
  expect(await folders()).toMatchObject({ folders: ['all'] })
})

test('a connector says what is wrong with its configuration', async () => {
  const file = join(folder, 'other.json')
  for (const [change, complaint] of [
    [{ cloud: 'http://town.example' }, 'must begin with https'],
    [{ key: '' }, 'CONNECTOR_KEY'],
    [{ addresses: ['scales'] }, 'scales'],
  ] as const) {
    await writeFile(file, JSON.stringify({ name: 'a', cloud: 'https://town.example', key: 'k', ...change }))
    await expect(readConfiguration(file, {})).rejects.toThrow(complaint)
  }
})

test('a killed connector comes back, and so does the old one after a broken change of its code', async () => {
  const { hostQuestions } = cloud.application
  const script = join(folder, 'connector.mjs')
  const good = await readFile(script, 'utf8')
  const change = (code: string, options: object = {}): Promise<unknown> =>
    hostQuestions.changeCloudConnectorSourceCode(cloud.session, CONNECTOR_NAME, code, {
      ...ADMIN,
      ...options,
    })
  await change('throw new Error("never tried")', { restart: false })
  await link.rejoinsAfter(() => change('throw new Error("broken")'))
  expect(program.output).toContain('It goes on as it was before')
  expect(await readFile(script, 'utf8')).toBe(good)
  await link.rejoinsAfter(() => change(`console.log('new code');${good}`))
  expect(program.output).toContain('new code')
  await link.rejoinsAfter(() => hostQuestions.restartCloudConnector(cloud.session, CONNECTOR_NAME, ADMIN))
})
