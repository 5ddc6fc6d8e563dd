// How the device moves and where it points, and its way while the app does something else.

import { isRecord } from '../../../../../common/values'
import type { PluginRequest } from '../pluginRequest'
import type { ShellEmulator } from '../shellEmulator'
import { recordOf, textOf } from './geolocation'

/** Milliseconds. */
const INTERVAL = 1000
const PATIENCE = 5000
const DENIED = 'The user doesn’t allow it'

/** Reports what one sensor says, once every so many milliseconds. */
class SensorWatch {
  private stopWatch: (() => void) | undefined

  /** `read` finds nothing in the one event that browsers send where there is no sensor. */
  constructor(
    private readonly event: string,
    private readonly read: (event: Event) => object | undefined,
  ) {}

  async begin(interval: unknown, report: (content: object) => void): Promise<void> {
    this.end()
    await askUser(this.event)
    let last = -Infinity
    const hear = (event: Event): void => {
      const content = this.read(event)
      if (!content || event.timeStamp - last < (Number(interval) || INTERVAL)) return
      last = event.timeStamp
      report(content)
    }
    addEventListener(this.event, hear)
    this.stopWatch = () => removeEventListener(this.event, hear)
  }

  end(): void {
    this.stopWatch?.()
    this.stopWatch = undefined
  }

  /** Rejects where there is no sensor: some browsers then send no event at all. */
  async once(): Promise<object> {
    await askUser(this.event)
    const event = await new Promise<Event | undefined>((resolve) => {
      addEventListener(this.event, resolve, { once: true })
      setTimeout(() => {
        removeEventListener(this.event, resolve)
        resolve(undefined)
      }, PATIENCE)
    })
    const content = event && this.read(event)
    if (!content) throw new Error('This device has no such sensor')
    return content
  }
}

export class Accelerometer {
  private readonly watch = new SensorWatch('devicemotion', accelerationIn)

  constructor(private readonly emulator: ShellEmulator) {}

  async getCurrentAcceleration(request: PluginRequest): Promise<void> {
    if (this.emulator.isNotSlave) request.setResult(await this.watch.once())
  }

  async watchAcceleration(request: PluginRequest): Promise<void> {
    if (!this.emulator.isNotSlave) return
    await this.watch.begin(request.params.frequency, (content) => {
      request.result = content
      this.emulator.sendEvent(request, 'Acceleration')
    })
  }

  clearWatch(): void {
    this.watch.end()
  }
}

export class Compass {
  private readonly watch = new SensorWatch(
    'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation',
    headingIn,
  )

  constructor(private readonly emulator: ShellEmulator) {}

  async getCurrentHeading(request: PluginRequest): Promise<void> {
    if (this.emulator.isNotSlave) request.setResult(await this.watch.once())
  }

  async watchHeading(request: PluginRequest): Promise<void> {
    if (!this.emulator.isNotSlave) return
    await this.watch.begin(request.params.frequency, (content) => {
      request.result = content
      this.emulator.sendEvent(request, 'Heading')
    })
  }

  clearWatch(): void {
    this.watch.end()
  }
}

/** In a browser it follows the device only while the page is open. */
export class BackgroundLocation {
  private watch: number | undefined
  private locations: { id: string }[] = []
  private counted = 0
  private options: Readonly<Record<string, unknown>> = {}

  constructor(private readonly emulator: ShellEmulator) {}

  configure({ params }: PluginRequest): void {
    this.options = isRecord(params.options) ? params.options : {}
  }

  start(request: PluginRequest): void {
    this.stop()
    const { desiredAccuracy, maxLocations } = this.options
    const tell = (content: object): void => {
      request.result = content
      this.emulator.sendEvent(request, 'Location')
    }
    this.watch = navigator.geolocation.watchPosition(
      ({ coords }) => {
        const location = { ...recordOf(coords), timeStamp: new Date(), id: String(++this.counted) }
        if (!maxLocations || this.locations.length < Number(maxLocations)) this.locations.push(location)
        tell(location)
      },
      (error) => {
        this.stop()
        tell({ error: textOf(error) })
      },
      { enableHighAccuracy: Number(desiredAccuracy) > 80 },
    )
  }

  stop(): void {
    if (this.watch !== undefined) navigator.geolocation.clearWatch(this.watch)
    this.watch = undefined
  }

  isLocationEnabled(request: PluginRequest): void {
    request.setResult(this.watch !== undefined)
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
