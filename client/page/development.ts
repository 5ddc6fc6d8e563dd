// The page of an app that is being developed. A development server sends the application side's code over a socket, and
// may send events to the session. This page runs whatever it gets, so only development builds contain it.

import { io } from 'socket.io-client'
import type { ClientEvent } from '../../common/protocol'
import { getQueryVariable } from '../browser/addresses'
import type { Client } from '../client'
import { deleteCookie, getCookie } from '../browser/cookies'
import { loadClasses } from './classScripts'
import { createClient } from './createClient'
import { InPageProxy } from './inPageProxy'
import type { ApplicationScript, DevelopmentChannel } from './inPageProxy'

interface ServerMessage {
  type: string
  content?: unknown
}

await startDevelopment()

async function startDevelopment(): Promise<void> {
  const client = createClient({ offline: true })
  const [sid, cid] = [keepId(client, 'sid'), keepId(client, 'cid')]
  if (!sid) {
    alert('Cannot connect to IDE server: session ID not specified')
    return
  }
  // Only the runtime is loaded here. The app's own scripts come over the socket.
  const scripts = await loadClasses({ classesToLoad: CLASSES_TO_LOAD.slice(0, 1), appVersion: '' })
  if (!scripts) return
  const runtime = scripts[0] as ApplicationScript
  const application = runtime.createApplication()
  // Sent code derives its classes from App.Session and App.screenOf(name, elements). It registers them with
  // App.addScript({ register(application) { … } }).
  const addScript = (script: unknown): void => application.addScript(script)
  Object.assign(globalThis, { App: { ...runtime, addScript } })

  const appid = getQueryVariable(client, 'appid')
  const socket = io(client.resourceOrigin)
  const server: DevelopmentChannel = { send: (content) => socket.emit('offmsg', { appid, sid, content }) }
  const proxy = new InPageProxy(client, application, server)
  socket.on('offmsg', ({ type, content }: ServerMessage) => {
    if (type === 'eval') runCode(String(content))
    if (type === 'events') proxy.send(null, content as ClientEvent[])
    if (type === 'codecomplete') proxy.runApplication()
  })
  socket.on('disconnect', () => client.mainFrame?.terminate())
  socket.emit('asid', { sid, acid: getQueryVariable(client, 'acid'), cid })
  server.send({ request: 'offcode' })
}

/** Reads an id once from the query or a cookie, and stores it where the page finds it after a reload. */
function keepId(client: Client, name: string): string {
  const id = getQueryVariable(client, name) || sessionStorage.getItem(name) || getCookie(name)
  sessionStorage.setItem(name, id)
  deleteCookie(name, '')
  return id
}

function runCode(code: string): void {
  try {
    // Runs the code as a script of the page, and not inside this function.
    // oxlint-disable-next-line eslint/no-eval
    ;(0, eval)(code)
  } catch (error) {
    console.error('Syntax Error:', error)
    console.warn(code)
  }
}
