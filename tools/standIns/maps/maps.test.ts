import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { startTestServer } from '../../../test/support/httpServer'
import type { TestServer } from '../../../test/support/httpServer'
import { addressAt } from './addresses'
import type { StandIn } from '../standIn'
import { mapsService } from './maps'

let service: StandIn
let site: TestServer
let browser: Browser
let page: Page

beforeAll(async () => {
  service = await mapsService(['key']).start()
  site = await startTestServer()
  browser = await launchBrowser()
  page = await browser.newPage({ viewport: { width: 400, height: 400 } })
})
afterAll(async () => {
  // The browser closes first, so that no page still uses the two servers when they stop.
  await browser.close()
  await site.close()
  await service.stop()
})

/** A page with the script, which calls `Client.callback` when it is ready. */
async function openPage(key: string): Promise<string[]> {
  await page.goto(site.origin)
  // Without a declaration these names become properties of window, where the script looks them up;
  // a const would not be found there. They must exist before the script is added, because it calls
  // one of them while it runs.
  await page.evaluate(`
    calls = []
    Client = { callback() { calls.push(this === Client ? 'ready' : 'lost') } }
    gm_authFailure = () => calls.push('refused')
    document.body.innerHTML = '<div id="map" style="position:fixed;inset:0"></div>'`)
  await page.addScriptTag({
    url: `${service.origin}/page/script.js?key=${key}&callback=Client.callback&v=quarterly`,
  })
  return page.evaluate('calls')
}

test('a typed address is predicted and found', async () => {
  expect(await openPage('key')).toEqual(['ready'])
  // The result leaves the browser as JSON, so that toJSON turns a LatLng into plain numbers.
  const found = await page.evaluate(`(async () => {
    const { AutocompleteSuggestion } = await google.maps.importLibrary('places')
    const request = { input: 'via rom 12', includedRegionCodes: ['it'] }
    const { suggestions } = await AutocompleteSuggestion.fetchAutocompleteSuggestions(request)
    const { placePrediction } = suggestions[0]
    const place = placePrediction.toPlace()
    await place.fetchFields({ fields: ['location', 'addressComponents'] })
    const geocoder = new google.maps.Geocoder()
    const { results } = await geocoder.geocode({ location: place.location })
    const elsewhere = await geocoder.geocode({ address: 'Via Roma 12, Roma (RM)' }).catch(({ code }) => code)
    return JSON.stringify({ text: placePrediction.text.text, ...place, results, elsewhere })
  })()`)
  // The lengths of the lists count too: number, street, four parts for the town and the postal
  // code make seven components.
  expect(JSON.parse(found as string)).toMatchObject({
    text: 'Via Roma, 12, Borgochiaro BC, Italia',
    location: addressAt('Via Roma', 12).position,
    addressComponents: [
      { shortText: '12', types: ['street_number'] },
      { shortText: 'Via Roma' },
      {},
      {},
      {},
      {},
      {},
    ],
    results: [
      {
        formatted_address: 'Via Roma, 12, 00010 Borgochiaro BC, Italia',
        geometry: { location: addressAt('Via Roma', 12).position },
      },
      {},
    ],
    elsewhere: 'ZERO_RESULTS',
  })
})

test('the map is moved and tapped', async () => {
  await openPage('key')
  await page.evaluate(`
    map = new google.maps.Map(document.getElementById('map'), { center: { lat: 44.5, lng: 10.5 }, zoom: 17 })
    marker = new google.maps.Marker({ map, position: map.getCenter() })
    marker.addListener('click', () => calls.push('marker'))
    map.addListener('click', ({ latLng }) => calls.push(latLng.toJSON()))
    map.addListener('center_changed', () => { moved = map.getCenter().toJSON() })`)
  // The map's centre is at 200,200 in this viewport, and the pin stands above that point.
  await page.mouse.click(200, 190)
  await page.mouse.click(300, 300)
  // Dragging from 300,300 to 200,200 brings the point tapped before to the middle, so the last
  // centre must equal the tapped position.
  await page.mouse.move(300, 300)
  await page.mouse.down()
  await page.mouse.move(200, 200, { steps: 4 })
  await page.mouse.up()
  const [ready, marker, tapped, ...others] = await page.evaluate<unknown[]>('calls')
  // An extra entry would mean that the marker's click also reached the map, or that the drag
  // counted as a tap.
  expect([ready, marker, others]).toEqual(['ready', 'marker', []])
  const moved = await page.evaluate<Record<'lat' | 'lng', number>>('moved')
  expect(tapped).toEqual({
    lat: expect.closeTo(moved.lat, 5) as number,
    lng: expect.closeTo(moved.lng, 5) as number,
  })
})

test('a wrong key is refused as the service does it', async () => {
  expect(await openPage('wrong')).toEqual(['refused'])
})
