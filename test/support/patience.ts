/** Milliseconds that a test waits for something. They are many, because a busy machine must not fail a correct test. */
export const PATIENCE = 60_000
