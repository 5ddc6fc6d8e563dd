// What the application and the pages are told at their start.

import type { IncomingMessage } from 'node:http'
import { APP_NAME, msgTypeMap } from '../common/hostProtocol'
import type { MessageToApp } from '../common/hostProtocol'
import { pageSettings } from '../common/serviceSettings'
import type { Visit } from './addresses'
import { HOST_CONNECTIONS } from './broadcast'
import { furtherDatabases } from './databases'
import type { HostSettings } from './settings'

/** The app's parameters as long as nobody changes them. */
export function startParameters(settings: HostSettings, url: string): Record<string, string> {
  return {
    ...pageSettings(settings.services, url),
    launcherID: settings.launcherId,
    ...forTesters(settings),
    ...(settings.services.analyticsUrl && { analyticsServerUrl: url }),
    enableDttTrace: String(settings.trace !== 'off'),
    logSql: String(settings.sqlLog),
    logDttQueries: String(settings.debug || settings.trace === 'queries'),
  }
}

function forTesters({ feedback, development }: HostSettings): Record<string, string> {
  return { ...(feedback && { feedback: 'true' }), ...(development && { development: 'true' }) }
}

export interface AppPlace {
  /** The server's address. */
  url: string
  /** The folder of the app's files, and their address. */
  appRoot: string
  publicUrl: string
}

/** The connections with which one process runs statements. It has one more for its locks by name. */
function connectionsOfWorker({ databaseConnections, workers }: HostSettings): number {
  return Math.max(1, Math.floor((databaseConnections - HOST_CONNECTIONS) / workers) - 1)
}

/** The most database connections that this host ever has. With many processes these are more than the setting says. */
export function mostConnections(settings: HostSettings): number {
  return HOST_CONNECTIONS + settings.workers * (connectionsOfWorker(settings) + 1)
}

/** The first messages to a process that runs the application. */
export function firstMessages(
  settings: HostSettings,
  { url, appRoot, publicUrl }: AppPlace,
  params: Record<string, string>,
  workerIdx: number,
): MessageToApp[] {
  return [
    {
      type: msgTypeMap.connectionDB,
      username: '',
      constring: furtherDatabases(settings.databaseUrl),
      mainDBurl: settings.databaseUrl,
      limits: { connections: connectionsOfWorker(settings), statementTime: settings.statementTime },
    },
    {
      type: msgTypeMap.initApp,
      sender: 'master',
      appid: APP_NAME,
      name: APP_NAME,
      url,
      online: true,
      path: appRoot,
      publicUrl,
      params,
      services: settings.services,
      workerIdx,
    },
    // Before anybody comes, the databases that the application keeps up to date are.
    { type: msgTypeMap.install, cnt: { updateDB: true } },
  ]
}

/** Unless an address is set, a peer goes on with the one that it knows: this machine may have several. */
export function originFor(
  { headers }: IncomingMessage,
  { publicUrl, url }: { publicUrl: string; url: string },
): string {
  const known = `http://${headers.host}`
  return publicUrl || (URL.canParse(known) ? new URL(known).origin : url)
}

/** Gives a plain browser the configuration that a phone gets from its shell. */
export function sendConfiguration(settings: HostSettings, url: string, { request, response }: Visit): void {
  const { publicUrl, launcherId, services } = settings
  const origin = originFor(request, { publicUrl, url })
  const configuration = {
    launcherID: launcherId,
    syncServerUrl: origin,
    ...forTesters(settings),
    ...pageSettings(services, origin),
    // This server passes on what pages send.
    ...(services.analyticsUrl && { analyticsServerUrl: origin }),
  }
  response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-cache' })
  response.end(JSON.stringify(configuration))
}
