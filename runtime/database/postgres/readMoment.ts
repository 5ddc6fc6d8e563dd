// Reads moments as the server writes them: "2026-12-24 19:30:00.123456+01". Each shop and product has some, and the client
// library takes three times as long for one.

import pg from 'pg'

const HOUR = 3_600_000
/** Places in the text. */
const FRACTION = 20
const MILLISECONDS_END = 23

const readAny = pg.types.getTypeParser(pg.types.builtins.TIMESTAMPTZ, 'text') as (text: string) => unknown

export function readMoment(text: string): unknown {
  const zone = text.length - 3
  const sign = text[zone]
  // Years before 1000 or after 9999, "infinity" and zones with minutes are rare.
  if (text[0] === '0' || text[4] !== '-' || (sign !== '+' && sign !== '-')) return readAny(text)
  const second = Date.UTC(
    number(text, 0, 4),
    number(text, 5, 7) - 1,
    number(text, 8, 10),
    number(text, 11, 13),
    number(text, 14, 16),
    number(text, 17, 19),
  )
  const end = Math.min(zone, MILLISECONDS_END)
  // The server leaves out zeros at the end.
  const milliseconds = end > FRACTION ? number(text, FRACTION, end) * 10 ** (MILLISECONDS_END - end) : 0
  const offset = number(text, zone + 1, text.length) * HOUR
  return new Date(second + milliseconds - (sign === '+' ? offset : -offset))
}

function number(text: string, start: number, end: number): number {
  let value = 0
  for (let i = start; i < end; i++) value = value * 10 + text.charCodeAt(i) - ZERO
  return value
}

const ZERO = '0'.charCodeAt(0)
