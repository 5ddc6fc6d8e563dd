// The server of `npm run dev`, for the app whose folder is named. It takes in what is saved: pages load themselves again, and new processes of the cloud take over
// from the old ones. Whatever has an error stays as it was.

import { rm } from 'node:fs/promises'
import type { Address } from '../../host/addresses'
import type { Host } from '../../host/host'
import { ONLINE_ADDRESS, ONLINE_PAGE } from '../../host/sessions/onlineSessions'
import { publicFolder } from '../build/build'
import { serve } from '../serve'
import { dataFolder, servedApp } from '../servedApp'
import { openBuilds } from './builds'
import { errorsOf } from './errors'
import { PREVIEW_PAGE, previewAddresses } from './previewPage'
import { forThisMachine } from './ownMachine'
import { failures, RELOAD_SCRIPT, state } from './news'
import { changesIn, sourcesOf } from './sources'
import { typeChecker } from './types'

const FOLDER = 'dist/dev'
/** Nothing that phones ask of the cloud depends on these, but for what the app names. */
const FOR_PAGES = /^client\/|\/(style|screens)\/(?!.*\.cloud\.ts)/
const app = process.argv[2]!
process.env.DATA_DIR ||= dataFolder(app)
const { readOnCloud, writeFiles } = await servedApp(app)
const changes = changesIn(sourcesOf(app))
const builds = await openBuilds({
  app,
  folder: FOLDER,
  readable: true,
  keepsPlaces: true,
  pageScript: RELOAD_SCRIPT,
  shellOrigins: process.env.SHELL_ORIGINS,
})
let current: Host | undefined
/** Brings the sessions that the cloud shows in a browser up to date. Pages needn't wait for them. */
let renewLater: (() => Promise<void>) | undefined
const onlineSessions = [`${ONLINE_ADDRESS}*`, ONLINE_PAGE].map((path): Address => ({
  path,
  async answer() {
    const renew = renewLater
    renewLater = undefined
    const errors = renew ? await errorsOf(renew()) : ''
    if (errors) console.error(errors)
    return false
  },
}))
const addresses: readonly Address[] = [
  state.address,
  forThisMachine(failures.address),
  ...onlineSessions,
  ...previewAddresses({
    app,
    publicFolder: publicFolder({ folder: FOLDER }),
    traceLink: (session) => current!.traceLink(session),
  }),
  builds.otherPages,
]

await serve({
  app,
  folder: FOLDER,
  addresses,
  development: true,
  async build() {
    await rm(FOLDER, { recursive: true, force: true })
    await writeFiles?.(publicFolder({ folder: FOLDER }))
    const errors = await errorsOf(builds.page(), builds.cloud())
    if (errors) throw new Error(errors)
  },
  onStart(host) {
    current = host
    console.log(`Click on what you want to change: http://localhost:${host.port}${PREVIEW_PAGE}`)
    takeChanges(host).catch((error: unknown) => console.error(error))
  },
})

async function takeChanges(host: Host): Promise<void> {
  const checkTypes = typeChecker(FOLDER)
  checkTypes()
  for await (const files of changes) {
    const start = performance.now()
    const renew = (): Promise<void> => renewCloud(host)
    renewLater = files.every((file) => FOR_PAGES.test(file) && !readOnCloud?.test(file)) ? renew : undefined
    const errors = await errorsOf(builds.page(files), ...(renewLater ? [] : [renew()]))
    host.renewPages()
    failures.set(errors)
    if (errors) console.error(`${errors}\nThe last good version goes on.`)
    else {
      state.set(Date.now())
      console.log(`${files.join(', ')}: shown after ${Math.round(performance.now() - start)} ms`)
    }
    checkTypes()
  }
}

async function renewCloud(host: Host): Promise<void> {
  if ((await builds.cloud()) && !(await host.renewApp()))
    throw new Error('The new code of the cloud does not start')
}
