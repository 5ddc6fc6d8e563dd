// An error whose reason programs outside understand by its number.

/** The statuses of HTTP. The channel between phone and cloud keeps them, too. */
export class StatusError extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}
