// Timers. Tests use a clock that they can stop.

export type Timer = ReturnType<typeof setTimeout>

export interface Clock {
  now(): Date
  start(milliseconds: number, callback: () => void): Timer
  stop(timer: Timer | undefined): void
}

export const systemClock: Clock = {
  now: () => new Date(),
  start: (milliseconds, callback) => setTimeout(callback, milliseconds),
  stop: (timer) => clearTimeout(timer),
}
