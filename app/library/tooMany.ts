// What people read when the cloud refuses what it was asked for too often.

import { StatusError } from '../../runtime'

export const TROPPI_TENTATIVI = 'Troppi tentativi: riprova tra qualche minuto.'
const TOO_MANY = 429

export function isTooMuch(error: unknown): boolean {
  return error instanceof StatusError && error.status === TOO_MANY
}
