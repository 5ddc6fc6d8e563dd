// Money in calculations is whole cents, because sums of euro with decimals go wrong. Columns and texts hold euro.

import { formatNumToLocal } from './numbers'

export function toCents(euro: number | null | undefined): number {
  return Math.round((euro || 0) * 100)
}

export function toEuro(cents: number): number {
  return cents / 100
}

/** Half up, or as `round` says. `percent` has at most two decimals. */
export function shareOf(
  cents: number,
  percent: number,
  round: (share: number) => number = Math.round,
): number {
  return round((cents * Math.round(percent * 100)) / 10_000)
}

/** "1.234,50" */
export function formatCents(cents: number): string {
  return formatNumToLocal(toEuro(cents), true)
}
