// Work of the launcher that nobody waits for.

/** Starts nothing by itself: the work already runs. A failure is told in the console. */
export function inBackground(work: Promise<unknown>): void {
  work.catch((error: unknown) => console.error(error))
}
