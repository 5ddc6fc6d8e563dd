// The map against the town's stand-in of the maps service.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../base/widgets.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { bringService } from '../../../test/support/rendererPage'
import { call, openWidgets, update } from '../../../test/support/widgetsPage'
import { mapsService } from '../../../tools/standIns/maps/maps'
import type { StandIn } from '../../../tools/standIns/standIn'
import { addressAt } from '../../../tools/standIns/maps/addresses'
import { TOWN } from '../../../tools/standIns/maps/streets'

/**
 * Lives in the page, not here. Functions given to page.evaluate run there too, so they can use it,
 * but values of the test must be passed to them as arguments.
 */
declare const fixture: Fixture

let browser: Browser
let service: StandIn
beforeAll(async () => {
  browser = await launchBrowser()
  // The maps load with the key town; the last test opens with another one, and there the loading
  // fails.
  service = await mapsService(['town']).start()
})
afterAll(async () => {
  await browser.close()
  await service.stop()
})

async function open(key = 'town'): Promise<Page> {
  const page = await openWidgets(browser, [], { fixture: 'client/widgets/gmap/map.fixture.ts' })
  const place = await bringService(page, 'maps', service.origin)
  // onClickMarker and chgProp aren't asked for here, yet tests below hear them: the map sends
  // those two without looking at this list.
  const events = ['onClick', 'onMarkerDecoded', 'onError']
  const map = { class: 'Gmap', id: 'map', events, center: TOWN.centre, zoom: 17, marker: true }
  await page.evaluate(
    ([theme, child]) => {
      Object.assign(fixture.client.mainFrame, { theme })
      fixture.run([{ obj: 'view', id: 'insertBefore', cnt: { child } }])
      // The map's height is a share of what surrounds it, 100%, so the surroundings get theirs in
      // pixels. The tests count on 400 by 400.
      fixture.client.root.style.height = '400px'
    },
    [
      { mapsScriptUrl: `${place}/page/script.js`, gmapKey: `key=${key}` },
      { class: 'Container', id: 'box', style: { height: '400px', width: '400px' }, children: [map] },
    ] as const,
  )
  return page
}

/** What the application side heard by this name. */
const heard = (page: Page, name: string): Promise<unknown[]> =>
  page.evaluate(
    (wanted) => fixture.sent.filter(({ id }) => id === wanted).map(({ content }) => content),
    name,
  )

test('the way is found while the map can’t be seen', async () => {
  const page = await open()
  await page.evaluate(() => (fixture.client.root.style.display = 'none'))
  // The answer shows that the script is loaded. Before that there would be no google.maps whose
  // parts can be replaced below.
  await call(page, 'map', 'geocodeLocation', 'Via Roma 12', 'found')
  await expect.poll(() => heard(page, 'cb')).toHaveLength(1)
  await page.evaluate(() => {
    // Gives the request back as the way, so the answer shows what the widget asked the service
    // for.
    const route = (asked: object): Promise<object> => Promise.resolve({ asked })
    Object.assign(google.maps, {
      DirectionsService: class {
        route = route
      },
    })
  })
  // With show the widget also wants to draw the way, which has to wait for the map. The answer
  // must not wait with it.
  const request = { origin: 'Via Roma 12', destination: TOWN.centre, travelMode: 'WALKING', show: true }
  await call(page, 'map', 'getDirections', request, 'way')
  await expect
    .poll(async () => (await heard(page, 'cb')).at(-1))
    .toMatchObject({ cbId: 'way', res: { asked: { origin: 'Via Roma 12' } } })
})

test('addresses are suggested and found; each question has its answer', async () => {
  const page = await open()
  const request = { input: 'via roma 1', types: ['address'], componentRestrictions: { country: 'it' } }
  await call(page, 'map', 'getPlacePredictions', request, 'suggested')
  await call(page, 'map', 'geocodeLocation', 'Via Roma 12', 'found')
  await call(page, 'map', 'geocodeLocation', 'Via Inventata 99, Roma (RM)', 'unknown')
  await expect.poll(() => heard(page, 'cb')).toHaveLength(3)
  // The questions run side by side, so their answers may come in another order and are told apart
  // by cbId.
  const answers = (await heard(page, 'cb')) as { cbId: string; res: unknown[] }[]
  const answerTo = (question: string): unknown => answers.find(({ cbId }) => cbId === question)?.res
  const suggestion = { description: expect.stringContaining('Via Roma') as string }
  expect(answerTo('suggested')).toEqual(expect.arrayContaining([expect.objectContaining(suggestion)]))
  expect(answerTo('found')).toMatchObject([{ geometry: { location: addressAt('Via Roma', 12).position } }])
  expect(answerTo('unknown')).toEqual([])
})

test('markers come by position or address, and tell of themselves; nothing in their texts runs', async () => {
  const page = await open()
  // If the image got into the page with its handler, the failed loading of x would create
  // window.hit, which the last line looks for.
  const infowindow = '<b>Forno</b><img src="x" onerror="hit=1">'
  const markers = [
    { id: 'home', pos: 'Via Roma 12', options: 'Casa' },
    { id: 'gone', pos: 'Via Roma 14', options: 'Via' },
    { id: 'shop', pos: TOWN.centre, options: { title: 'Negozio', infowindow } },
  ]
  // Together: the second one has its turn moments after the first.
  await page.evaluate((added) => {
    fixture.run([
      { obj: 'map', id: 'addMarkers', cnt: { params: [added] } },
      { obj: 'map', id: 'removeMarker', cnt: { params: ['gone'] } },
    ])
  }, markers)
  // The service doesn't know this address, but onMarkerDecoded comes nonetheless, with -1 for both
  // coordinates. The shop has a position and needs no lookup, so it is missing from the list
  // below.
  await call(page, 'map', 'addMarker', 'nowhere', 'Via Inventata 99, Roma (RM)')
  const decoded = (): Promise<unknown[]> =>
    heard(page, 'onMarkerDecoded').then((all) => all.map((content) => (content as { id: string }).id))
  // The removed one was still waiting for its turn.
  await expect.poll(decoded).toEqual(['home', 'nowhere'])
  await page.getByTitle('Casa').waitFor()
  expect(await page.getByTitle('Via', { exact: true }).count()).toBe(0)
  await page.getByTitle('Negozio').dispatchEvent('click')
  await page.getByText('Forno').waitFor()
  expect(await heard(page, 'onClickMarker')).toEqual(['shop'])
  expect(await page.evaluate(() => 'hit' in window)).toBe(false)
})

test('the map goes no nearer to a single marker than the app wants', async () => {
  const page = await open()
  // The map starts at 17, so the limit of 15 shows as a change. Fitting isn't counted as a
  // movement by the app, so it is reported.
  await call(page, 'map', 'addMarkers', [{ id: 'home', pos: 'Via Roma 12' }], true, 15)
  const zooms = async (): Promise<unknown[]> =>
    (await heard(page, 'chgProp'))
      .map((change) => change as { name: string; value: unknown })
      .filter(({ name }) => name === 'zoom')
      .map(({ value }) => value)
  await expect.poll(zooms).toEqual([15])
  // The second time the map needn't move. Then the app goes nearer, and its user, too.
  const { lat, lng } = TOWN.centre
  // Now home and far must both fit. Even at the equator 0.03 degrees of latitude are about 175
  // pixels at zoom 13 and 350 at zoom 14, while the margins leave 310 of 400.
  const far = [{ id: 'far', pos: { lat: lat + 0.03, lng } }]
  await call(page, 'map', 'addMarkers', far, true, 15)
  await expect.poll(zooms).toEqual([15, 13])
  await call(page, 'map', 'addMarkers', far, true, 15)
  // The 16 is set by the app and must not appear among the reported values. The two steps of the
  // wheel then lead from 16 to 18.
  await update(page, 'map', { zoom: 16 })
  // Two steps at once: after a pause the first one would be told by itself.
  await page.locator('.stand-in-map').evaluate((map) => {
    for (let step = 0; step < 2; step++) map.dispatchEvent(new WheelEvent('wheel', { deltaY: -100 }))
  })
  await expect.poll(zooms).toEqual([15, 13, 18])
})

test('the map keeps its height whatever its app writes as its style', async () => {
  const page = await open()
  await update(page, 'map', { style: 'width: 50%' })
  // The width is half of the box. The height isn't in the new style, so the widget has put its own
  // 100% back.
  expect(await page.locator('#map').boundingBox()).toMatchObject({ width: 200, height: 400 })
})

test('the map tells where it was moved and tapped, but not what the app itself has done', async () => {
  const page = await open()
  await page.locator('.stand-in-map').waitFor()
  await page.evaluate((center) => {
    fixture.run([{ obj: 'map', id: 'updateElement', cnt: { center, zoom: 16 } }])
  }, addressAt('Via Roma', 12).position)
  await page.mouse.click(100, 300)
  await expect
    .poll(() => heard(page, 'onClick'))
    .toEqual([{ lat: expect.any(Number), lng: expect.any(Number) }])
  expect(await heard(page, 'chgProp')).toEqual([])
  await page.mouse.move(100, 300)
  await page.mouse.down()
  await page.mouse.move(150, 250, { steps: 5 })
  await page.mouse.up()
  // A slow machine takes the movement for several.
  const changed = async (): Promise<unknown> =>
    new Set((await heard(page, 'chgProp')).map((change) => (change as { name: string }).name))
  // Repeated reports of the centre fall together in the set; a report of the zoom or the type
  // would make it differ.
  await expect.poll(changed).toEqual(new Set(['center']))
})

test('without the service questions are answered too, and the app hears why', async () => {
  const page = await open('stolen')
  await call(page, 'map', 'geocodeLocation', 'Via Roma 12', 'found')
  await expect.poll(() => heard(page, 'cb')).toEqual([{ cbId: 'found' }])
  // The map itself fails to load as well and reports that as initMap, so this error is one among
  // others.
  expect(await heard(page, 'onError')).toContainEqual(
    expect.objectContaining({ location: 'geocodeLocation' }),
  )
})
