// Finds out who answers a request: the first address of a table that leads to it and has something for it.

import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http'
import { isRecord } from '../common/values'
import { logOfPhone } from './log'

/** A request with what most answers need of it. */
export interface Visit {
  request: IncomingMessage
  response: ServerResponse
  pathname: string
  query: URLSearchParams
}

export interface Address {
  /** With a star at its end it stands for all paths that begin like it. A final "/" of the request doesn't matter. */
  path: string
  /** Without them the address is only for reading. */
  methods?: readonly string[] | 'all'
  /** False leaves the request to the addresses that follow. */
  answer: (visit: Visit) => void | boolean | Promise<void | boolean>
}

const READING = ['GET', 'HEAD']

export function answerBy(addresses: readonly Address[]): RequestListener {
  return (request, response) => {
    answer(addresses, request, response).catch((error: unknown) => {
      // People may leave while a file is still on its way to them.
      if (!hasLeft(error))
        logOfPhone(`Request failed: ${request.method} ${pathOf(request)}: ${String(error)}`)
      response.destroy()
    })
  }
}

async function answer(
  addresses: readonly Address[],
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { url = '/' } = request
  // Two slashes at its beginning would name another host, and its page would pass for that of the path behind.
  const asked = url.startsWith('/') ? `http://localhost${url}` : url
  if (!URL.canParse(asked, 'http://localhost')) {
    response.writeHead(400).end()
    return
  }
  const { pathname, searchParams: query } = new URL(asked, 'http://localhost')
  const allowed = new Set<string>()
  for (const { path, methods = READING, answer } of addresses) {
    if (!leadsTo(path, pathname)) continue
    if (methods !== 'all' && !methods.includes(request.method!))
      for (const method of methods) allowed.add(method)
    else if ((await answer({ request, response, pathname, query })) !== false) return
  }
  if (allowed.size > 0) response.writeHead(405, { allow: [...allowed].join(', ') }).end()
  else response.writeHead(404, { 'content-type': 'text/plain; charset=utf-8' }).end('Not found')
}

function leadsTo(path: string, asked: string): boolean {
  return path.endsWith('*') ? asked.startsWith(path.slice(0, -1)) : asked === path || asked === `${path}/`
}

function hasLeft(error: unknown): boolean {
  return isRecord(error) && error.code === 'ERR_STREAM_PREMATURE_CLOSE'
}

function pathOf(request: IncomingMessage): string {
  // The query holds session ids, which have no place in a log.
  return (request.url ?? '').split('?')[0]!
}
