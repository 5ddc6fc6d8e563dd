// The services outside that widgets need, and the film that one of them shows.

import { sendPublicFile } from '../../host/pages/publicFiles'
import { cardService } from '../../tools/standIns/cards/service'
import { chartService } from '../../tools/standIns/charts/service'
import { chatService } from '../../tools/standIns/chat/service'
import { mapsService } from '../../tools/standIns/maps/maps'
import { pagesOf } from '../../tools/standIns/standIn'
import type { RequestHandler } from '../../tools/standIns/standIn'

/** What pages ask their host for. */
const OF_HOST: ReadonlyMap<string, object> = new Map([
  [
    '/client/configuration.json',
    {
      stripeScriptUrl: '/standIns/cards/stripe.js',
      mapsScriptUrl: '/standIns/maps/script.js',
      gmapKey: 'gallery',
      chartsScriptUrl: '/standIns/charts/loader.js',
    },
  ],
  ['/client/kept', {}],
])
/**
 * The folder is a relative path, so it depends on the directory the process is started from.
 */
const FILMS = { prefix: '/films/', root: 'test/gallery/films', headers: {} }

export interface GalleryServices {
  answer: RequestHandler
  stop(): Promise<void>
}

/**
 * The caller gets `answer` and `stop` only after all four services have started.
 */
export async function startGalleryServices(): Promise<GalleryServices> {
  // The name 'gallery' given to the maps service is also the `gmapKey` that pages receive in their
  // configuration. Change both together.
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
      // `request.url` holds just a path, so `URL` needs a base. Only the path is compared, and a
      // query does not matter.
      const { pathname } = new URL(request.url ?? '/', 'http://localhost')
      const told = OF_HOST.get(pathname)
      // The empty object for '/client/kept' counts as true, so that path is answered too, with
      // '{}'.
      if (told) {
        response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(told))
        return true
      }
      // The services are asked first, and the films only when none of them took the request.
      return (await ask(request, response)) || sendPublicFile([FILMS], request, response, pathname)
    },
    async stop() {
      await Promise.all(all.map((service) => service.stop()))
    },
  }
}
