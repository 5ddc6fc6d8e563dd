// How the device moves and where it points, and its way while the app does something else.

import { asRecord } from '../../../../../common/values'
import type { PluginRequest } from '../pluginRequest'
import type { ShellEmulator } from '../shellEmulator'
import { recordOf, textOf } from './geolocation'

/** Milliseconds. */
const INTERVAL = 1000
const PATIENCE = 5000
const DENIED = 'The user doesn’t allow it'

/** Tells apps what one sensor says, but nothing to the guests of a shared session. */
class Sensor {
  private stopWatch: (() => void) | undefined

  /** `read` finds nothing in the one event that browsers send where there is no sensor. */
  constructor(
    private readonly emulator: ShellEmulator,
    private readonly name: string,
    private readonly event: string,
    private readonly read: (event: Event) => object | undefined,
  ) {}

  /** Sends events of this name, one in so many milliseconds at most. */
  async watch(request: PluginRequest, eventName: string): Promise<void> {
    if (!this.emulator.isNotSlave) return
    this.end()
    // The app may stop it while the user is asked.
    const watch = new AbortController()
    this.stopWatch = () => watch.abort()
    await askUser(this.event)
    const interval = Number(request.params.frequency) || INTERVAL
    let last = -Infinity
    const hear = (event: Event): void => {
      const content = this.read(event)
      if (!content || event.timeStamp - last < interval) return
      last = event.timeStamp
      request.event(eventName, content)
    }
    addEventListener(this.event, hear, watch)
  }

  end(): void {
    this.stopWatch?.()
    this.stopWatch = undefined
  }

  /** Rejects where there is no sensor: some browsers then send no event at all. */
  async answer(request: PluginRequest): Promise<void> {
    if (!this.emulator.isNotSlave) return
    await askUser(this.event)
    const event = await new Promise<Event | undefined>((resolve) => {
      addEventListener(this.event, resolve, { once: true })
      setTimeout(() => {
        removeEventListener(this.event, resolve)
        resolve(undefined)
      }, PATIENCE)
    })
    const content = event && this.read(event)
    if (!content) throw new Error(`${this.name} not supported`)
    request.setResult(content)
  }
}

export class Accelerometer {
  private readonly sensor: Sensor

  constructor(emulator: ShellEmulator) {
    this.sensor = new Sensor(emulator, 'Accelerometer', 'devicemotion', accelerationIn)
  }

  getCurrentAcceleration(request: PluginRequest): Promise<void> {
    return this.sensor.answer(request)
  }

  watchAcceleration(request: PluginRequest): Promise<void> {
    return this.sensor.watch(request, 'Acceleration')
  }

  clearWatch(): void {
    this.sensor.end()
  }
}

export class Compass {
  private readonly sensor: Sensor

  constructor(emulator: ShellEmulator) {
    const hasNorth = 'ondeviceorientationabsolute' in window
    const event = hasNorth ? 'deviceorientationabsolute' : 'deviceorientation'
    this.sensor = new Sensor(emulator, 'Compass', event, headingIn)
  }

  getCurrentHeading(request: PluginRequest): Promise<void> {
    return this.sensor.answer(request)
  }

  watchHeading(request: PluginRequest): Promise<void> {
    return this.sensor.watch(request, 'Heading')
  }

  clearWatch(): void {
    this.sensor.end()
  }
}

/** In a browser it follows the device only while the page is open. */
export class BackgroundLocation {
  private watch: number | undefined
  private isEnabled = false
  private locations: { id: string }[] = []
  private counted = 0
  private options: Readonly<Record<string, unknown>> = {}

  configure({ params }: PluginRequest): void {
    this.options = asRecord(params.options)
  }

  start(request: PluginRequest): void {
    this.stop()
    const { desiredAccuracy, maxLocations } = this.options
    const tell = (content: object): void => request.event('Location', content)
    this.isEnabled = true
    this.watch = navigator.geolocation.watchPosition(
      ({ coords }) => {
        this.isEnabled = true
        const location = { ...recordOf(coords), timeStamp: new Date(), id: String(++this.counted) }
        if (!maxLocations || this.locations.length < Number(maxLocations)) this.locations.push(location)
        tell(location)
      },
      // The browser goes on, since a tunnel has an end.
      (error) => {
        this.isEnabled = false
        tell({ error: textOf(error) })
      },
      { enableHighAccuracy: Number(desiredAccuracy) > 80 },
    )
  }

  stop(): void {
    if (this.watch !== undefined) navigator.geolocation.clearWatch(this.watch)
    this.watch = undefined
    this.isEnabled = false
  }

  isLocationEnabled(request: PluginRequest): void {
    request.setResult(this.isEnabled)
  }

  getLocations(request: PluginRequest): void {
    request.setResult(this.locations)
  }

  getValidLocations(request: PluginRequest): void {
    request.setResult(this.locations)
  }

  deleteLocation({ params }: PluginRequest): void {
    this.locations = this.locations.filter(({ id }) => id !== params.locationId)
  }

  deleteAllLocations(): void {
    this.locations = []
  }

  getLogEntries(request: PluginRequest): void {
    request.setResult([])
  }

  showAppSettings(): void {}

  showLocationSettings(): void {}
}

function accelerationIn(event: Event): object | undefined {
  const { x, y, z } = (event as DeviceMotionEvent).accelerationIncludingGravity ?? {}
  return typeof x !== 'number' ? undefined : { x, y, z, timestamp: new Date() }
}

/** Browsers count the angle against the clock, and a compass with it. iPhones tell the heading itself. */
function headingIn(event: Event): object | undefined {
  const { alpha, webkitCompassHeading } = event as DeviceOrientationEvent & { webkitCompassHeading?: number }
  if (alpha === null) return undefined
  const heading = webkitCompassHeading ?? (360 - alpha) % 360
  return { magneticHeading: heading, trueHeading: heading, headingAccuracy: 0, timestamp: new Date() }
}

/** The browsers of iPhones ask their user first. */
async function askUser(event: string): Promise<void> {
  const type = event === 'devicemotion' ? 'DeviceMotionEvent' : 'DeviceOrientationEvent'
  const events = (window as unknown as Record<string, { requestPermission?(): Promise<string> } | undefined>)[
    type
  ]
  if ((await events?.requestPermission?.()) === 'denied') throw new Error(DENIED)
}
