/** Milliseconds that a test waits for something. They are many, because a busy machine must not fail a correct test. */
export const PATIENCE = 60_000

/**
 * What somebody does with a page within so many milliseconds. A busy machine may be slower than he is: then he does it again
 * with another one.
 */
export async function quickly<Page, Outcome>(
  longest: number,
  open: () => Promise<Page>,
  act: (page: Page) => Promise<Outcome>,
): Promise<[Page, Outcome]> {
  for (;;) {
    const page = await open()
    const start = performance.now()
    const outcome = await act(page)
    if (performance.now() - start < longest) return [page, outcome]
  }
}
