// Tells whether this process has more to do than it can. Whatever runs then makes everything else slower.

import { performance } from 'node:perf_hooks'

/** Milliseconds that are looked at together. */
const PERIOD = 100
/** The part of them in which the process did something. With more, whoever comes has to wait. */
const BUSY = 0.6

export function busyProcess(): () => boolean {
  let start = performance.eventLoopUtilization()
  let isBusy = false
  return () => {
    const { idle, active, utilization } = performance.eventLoopUtilization(start)
    if (idle + active > PERIOD) {
      isBusy = utilization > BUSY
      start = performance.eventLoopUtilization()
    }
    return isBusy
  }
}
