// A page that is closed or loaded again can't remove its temporary files. Otherwise they would fill the browser's storage.

/** Each page that has temporary files holds it. */
const LOCK = 'temporary files'

/** `removeAll`: removes the temporary files of all pages. It is only called while no page has any. */
export async function forgetEndedPages(removeAll: () => Promise<void>): Promise<void> {
  // Browsers have locks only at secure addresses.
  const { locks } = globalThis.navigator as Partial<Navigator>
  if (!locks) return
  await locks.request(LOCK, { ifAvailable: true }, (lock) => (lock ? removeAll() : undefined))
  await new Promise<void>((resolve, reject) => {
    const untilPageEnds = (): Promise<void> => {
      resolve()
      return new Promise(() => {})
    }
    locks.request(LOCK, { mode: 'shared' }, untilPageEnds).catch(reject)
  })
}
