// The timers of the channel, on a clock that tests can hold.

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
