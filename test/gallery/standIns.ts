// The services outside that widgets need, and the film that one of them shows.

import { sendPublicFile } from '../../host/publicFiles'
import { cardService } from '../../tools/standIns/cards/service'
import { chartService } from '../../tools/standIns/charts/service'
import { chatService } from '../../tools/standIns/chat/service'
import { mapsService } from '../../tools/standIns/maps/maps'
import { pagesOf } from '../../tools/standIns/standIn'
import type { RequestHandler } from '../../tools/standIns/standIn'

/** Pages ask their host for these. */
const OF_HOST = new Set(['/client/configuration.json', '/client/kept'])
const FILMS = { prefix: '/films/', root: 'test/gallery/films', headers: {} }

export interface GalleryServices {
  answer: RequestHandler
  stop(): Promise<void>
}

export async function startGalleryServices(): Promise<GalleryServices> {
  const services = {
    cards: cardService({ accounts: ['gallery'] }),
    charts: chartService(),
    chat: chatService(),
    maps: mapsService(['gallery']),
  }
  const all = Object.values(services)
  await Promise.all(all.map((service) => service.start()))
  const ask = pagesOf(services)
  return {
    async answer(request, response) {
      const { pathname } = new URL(request.url ?? '/', 'http://localhost')
      if (OF_HOST.has(pathname)) {
        response.writeHead(200, { 'content-type': 'application/json' }).end('{}')
        return true
      }
      return (await ask(request, response)) || sendPublicFile([FILMS], request, response, pathname)
    },
    async stop() {
      await Promise.all(all.map((service) => service.stop()))
    },
  }
}
