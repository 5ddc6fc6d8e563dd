/*
 * Checks how a typed server name becomes an address, then plays a whole visit to a development
 * server in a browser. The second test runs a launcher and two servers with the same small app,
 * and sends the socket events that start and stop it. Its steps build on each other: a refused
 * connection, a handshake, a change of app, a page from elsewhere in the frame, and at last a lost
 * connection.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from 'socket.io'
import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { callPlugin, serveLauncher, SMALL_APP } from '../../test/support/launcherPages'
import { playPhone } from '../../test/support/playedPhone'
import { serverAddress } from './development'

test.each([
  ['25', 'http://192.168.1.25:8081'],
  ['10.0.0.7', 'http://10.0.0.7:8081'],
  ['town', 'https://town.cloud.test'],
  ['dev.town.test', 'https://dev.town.test'],
  ['http://localhost:3000', 'http://localhost:3000'],
])('the server "%s" is at %s', (typed, address) => {
  expect(serverAddress(typed, 'cloud.test')).toBe(address)
})

/** A server with the small app at each address. */
async function serveApp(): Promise<{ address: string; sockets: Server }> {
  const server = createServer((_request, response) =>
    response.setHeader('content-type', 'text/html').end(SMALL_APP),
  )
  const sockets = new Server(server)
  // Port 0 lets the system choose a free one, so both servers can run side by side and have
  // different origins.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(async () => {
    // Closing is begun first, so that no new connections come in, and awaited last: connections
    // that browsers keep open would hold it up.
    const closed = sockets.close()
    server.closeAllConnections()
    await closed
  })
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, sockets }
}

test('a development server shows its app, and a page from elsewhere in its frame reaches no plugin', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const pages = await serveLauncher({ rootApp: undefined, developerMode: true })
  onTestFinished(() => pages.close())
  const [server, stranger] = [await serveApp(), await serveApp()]
  let isOpen = false
  server.sockets.use((_socket, next) => next(isOpen ? undefined : new Error('Not today')))
  // Listens before the page connects, or the handshake could be missed.
  const packet = new Promise<unknown>((resolve) =>
    server.sockets.on('connection', (socket) => {
      socket.on('deviceMessage', resolve)
      socket.emit('startApp', '/preview')
    }),
  )

  const phone = await playPhone(browser, pages.address, {
    Geolocation: { getCurrentPosition: () => ({ coords: { latitude: 45 } }) },
  })
  const { page } = phone
  await page.getByRole('button', { name: 'connect', exact: true }).first().click()
  await page.getByRole('textbox', { name: 'Server' }).fill(server.address)
  await page.getByRole('textbox', { name: 'Username' }).fill('ada')
  const deviceName = page.getByRole('textbox', { name: 'Device name' })
  // The name of the device arrives late. Filling the field before that could lose "my phone" to
  // it.
  await expect.poll(() => deviceName.inputValue()).toBe('Played phone')
  await deviceName.fill('my phone')
  await page.getByRole('button', { name: 'connect', exact: true }).click()
  await page.getByText('Not today').waitFor()
  isOpen = true
  await page.getByRole('button', { name: 'connect', exact: true }).click()
  expect(await packet).toMatchObject({
    type: 'handShake',
    data: { userName: 'ada', deviceName: 'my phone', deviceUuid: 'phone-1', deviceType: 'smartphone' },
  })
  await phone.app('ideapp')
  // Whoever develops it has saved something. The app before takes 700 milliseconds to leave the screen.
  server.sockets.emit('stopApp')
  server.sockets.emit('startApp', '/renewed')
  await expect.poll(async () => (await phone.app('ideapp')).url()).toBe(`${server.address}/renewed`)
  // Outlasts the 700 milliseconds, so the second look at the address proves that the end of the
  // old app doesn't take the new one along.
  await page.waitForTimeout(900)
  const app = await phone.app('ideapp')
  expect(app.url()).toBe(`${server.address}/renewed`)
  await app.waitForFunction(() => 'call' in window)
  const position = { result: { latitude: 45 } }
  expect(await callPlugin(app, 'geolocation', 'getCurrentPosition')).toEqual(position)

  await app.goto(`${stranger.address}/`)
  // A page from elsewhere must get neither a result nor an error, so silence has to win the race:
  // a failed call gives "left" and fails the test.
  const answer = callPlugin(app, 'geolocation', 'getCurrentPosition').catch(() => 'left')
  const late = new Promise((resolve) => setTimeout(resolve, 500, 'no answer'))
  expect(await Promise.race([answer, late])).toBe('no answer')
  // The one call is that of the app itself, before the frame went elsewhere.
  expect(phone.asked.filter(({ call }) => call === 'Geolocation.getCurrentPosition')).toHaveLength(1)

  server.sockets.disconnectSockets()
  await page.getByRole('textbox', { name: 'Server' }).waitFor()
  await expect.poll(() => page.locator('iframe').count()).toBe(0)
})
