// The renderer's connection to a session on the server.

import { io } from 'socket.io-client'
import type { Socket } from 'socket.io-client'
import type { ClientCommand, ClientEvent } from '../../common/protocol'
import { getQueryVariable, webAddress } from '../browser/addresses'
import type { Client } from '../client'
import { deleteCookie, getCookie } from '../browser/cookies'
import { showOfflineScreen } from './offlineScreen'
import { keptId, tabStorage } from '../browser/storage'
import { KEPT_IDS, terminate } from './termination'

/** The ids of the session and of this client; in development also that of the app. */
export interface SessionIds {
  sid: string
  cid: string
  acid: string | undefined
  appid: string | undefined
}

const RENDERER_PAGE = /client\/index(?:Local)?\.html$/

/** Finds the page's session and connects to it. Without a session nothing is started. */
export function connect(client: Client): void {
  const ids: SessionIds = {
    sid: keptId('sid'),
    cid: keptId('cid'),
    acid: getQueryVariable(client, 'acid'),
    appid: getQueryVariable(client, 'appid'),
  }
  client.exitUrl = webAddress(findExitUrl())
  keepIds(client, { sid: ids.sid, cid: ids.cid, exitUrl: client.exitUrl })
  if (ids.sid) {
    client.mainFrame.sid = ids.sid
    initSocket(client, ids)
  } else if (!location.href.includes('/app/') && RENDERER_PAGE.test(location.pathname)) {
    // The page was opened directly. The app's own address starts a session first. A path with two slashes at its beginning
    // would lead to another site.
    location.replace(location.origin + location.pathname.replace(RENDERER_PAGE, '') + location.search)
  }
}

/** Opens the socket. `isReconnection`: an earlier one was lost. */
export function initSocket(client: Client, ids: SessionIds, isReconnection = false): void {
  // Only web sockets. Polling makes several requests, and a balancer may send them to different hosts.
  const socket = io(client.resourceOrigin, { forceNew: isReconnection, transports: ['websocket'] })
  const { sid, cid, acid, appid } = ids
  client.setProxy({
    send: (_sender: object, events: ClientEvent[]) => void socket.emit('appmsg', { appid, sid, events }),
  })
  socket.on('appmsg', ({ content }: { content: ClientCommand[] }) => client.mainFrame.processRequest(content))
  socket.on('redirect', (address: string) => redirect(client, address))
  socket.on('disconnect', () => onDisconnect(client, socket, ids))
  // After the reload the page finds its session by the ids in the session storage.
  if (isReconnection) socket.on('connect', () => location.reload())
  socket.emit('asid', { sid, acid, cid, appname: client.resourceName })
}

function onDisconnect(client: Client, socket: Socket, ids: SessionIds): void {
  if (client.terminating) return
  if (ids.acid || ids.appid) {
    terminate(client.mainFrame)
    return
  }
  showOfflineScreen(client.root)
  client.setProxy(null)
  socket.off()
  socket.close()
  initSocket(client, ids, true)
}

function redirect(client: Client, address: string): void {
  const target = webAddress(new URL(address, location.href).href)
  if (!target) {
    console.error(`Refused to go to ${address}`)
    return
  }
  tabStorage()?.clear()
  for (const name of KEPT_IDS) deleteCookie(name, client.resourceName)
  location.assign(target)
}

function findExitUrl(): string {
  const kept = window.top === window ? tabStorage()?.getItem('exitUrl') : ''
  return kept || decodeURIComponent(getCookie('exitUrl'))
}

function keepIds(client: Client, ids: Record<string, string>): void {
  for (const [name, value] of Object.entries(ids)) {
    // If the browser stores nothing, the page asks for the session again after a reload.
    tabStorage()?.setItem(name, value)
    deleteCookie(name, client.resourceName)
  }
}
