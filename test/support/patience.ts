/** Milliseconds, for what a test waits for. Long, because a busy machine must not fail a sound test. */
export const PATIENCE = 30_000
