// Finds the device's position, if the user allows it.

import { asRecord } from '../../../../../common/values'
import type { PluginRequest } from '../pluginRequest'
import type { ShellEmulator } from '../shellEmulator'

/**
 * Passes requests for the position to the browser and turns what it answers into plain objects or
 * texts. A single reading ends in one result or one error, while a watch keeps sending events over
 * the request that began it. Where `isNotSlave` is false, both return without any answer.
 */
const ERRORS: ReadonlyMap<number, string> = new Map([
  [1, 'User denied the request for Geolocation.'],
  [2, 'Location information is unavailable.'],
  [3, 'The request to get user location timed out.'],
])

export class Geolocation {
  private watch: number | undefined

  constructor(private readonly emulator: ShellEmulator) {}

  getCurrentPosition(request: PluginRequest): void {
    if (!this.emulator.isNotSlave) return
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => request.setResult(recordOf(coords)),
      (error) => request.setError(textOf(error)),
      optionsOf(request),
    )
  }

  /** Sends each position as an event; a failure is one with an `error`. */
  watchPosition(request: PluginRequest): void {
    if (!this.emulator.isNotSlave) return
    const tell = (position: object): void => request.event('Position', position)
    // Only one number is kept, so the older watch must end first: once overwritten, nothing could
    // stop it.
    this.clearWatch()
    this.watch = navigator.geolocation.watchPosition(
      ({ coords }) => tell(recordOf(coords)),
      (error) => tell({ error: textOf(error) }),
      optionsOf(request),
    )
  }

  clearWatch(): void {
    if (this.watch !== undefined) navigator.geolocation.clearWatch(this.watch)
    this.watch = undefined
  }
}

function optionsOf({ params: { options } }: PluginRequest): PositionOptions {
  return asRecord(options)
}

/** The browser's own object can't be sent. */
export function recordOf(coords: GeolocationCoordinates): object {
  // Each value is named because they are getters of the prototype, which a spread would not copy.
  const { accuracy, altitude, altitudeAccuracy, heading, latitude, longitude, speed } = coords
  return { accuracy, altitude, altitudeAccuracy, heading, latitude, longitude, speed }
}

export function textOf({ code }: GeolocationPositionError): string {
  // Code 3 gives the text about the timeout; a code outside the map, such as 4, gives the general
  // one.
  return ERRORS.get(code) ?? 'An unknown error occurred.'
}
