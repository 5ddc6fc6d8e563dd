// The renderer's way to a session that runs on the server.

import { io } from 'socket.io-client'
import type { Socket } from 'socket.io-client'
import type { ClientCommand, ClientEvent } from '../common/protocol'
import { getQueryVariable, webAddress } from './addresses'
import type { Client } from './client'
import { deleteCookie, getCookie } from './cookies'
import { showOfflineScreen } from './offlineScreen'
import { keptId, tabStorage } from './storage'
import { KEPT_IDS, terminate } from './termination'

/** Names the session, this client of it, and for a development run the app. */
export interface SessionIds {
  sid: string
  cid: string
  acid: string | undefined
  appid: string | undefined
}

const RENDERER_PAGE = /client\/index(?:Local)?\.html$/

/** Finds out which session the page belongs to and connects; without one there is nothing to start. */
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
    // The page was opened by itself: the app's entry address starts a session first.
    location.replace(location.pathname.replace(RENDERER_PAGE, '') + location.search)
  }
}

/** Opens the socket; `isReconnection` when an earlier one was lost. */
export function initSocket(client: Client, ids: SessionIds, isReconnection = false): void {
  // Web sockets only: a balancer may send the separate requests of polling to different hosts.
  const socket = io(client.resourceOrigin, { forceNew: isReconnection, transports: ['websocket'] })
  const { sid, cid, acid, appid } = ids
  client.setProxy({
    send: (_sender: object, events: ClientEvent[]) => void socket.emit('appmsg', { appid, sid, events }),
  })
  socket.on('appmsg', ({ content }: { content: ClientCommand[] }) => client.mainFrame.processRequest(content))
  socket.on('redirect', (address: string) => redirect(client, address))
  socket.on('disconnect', () => onDisconnect(client, socket, ids))
  // The page that comes next finds the session by the ids kept in the session storage.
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
    // A browser that keeps nothing asks for the session again after a reload.
    tabStorage()?.setItem(name, value)
    deleteCookie(name, client.resourceName)
  }
}
