// An error whose reason programs outside understand by its number.

export const FORBIDDEN = 403
export const TOO_LONG = 413
export const TOO_MANY = 429

/** The statuses of HTTP. The channel between phone and cloud keeps them, too. */
export class StatusError extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

/** Somebody has asked for more than he may. */
export function isTooMuch(error: unknown): boolean {
  return error instanceof StatusError && error.status === TOO_MANY
}

/** Somebody has no right to what he has asked for. */
export function isForbidden(error: unknown): boolean {
  return error instanceof StatusError && error.status === FORBIDDEN
}
