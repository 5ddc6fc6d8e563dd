// Amounts of money. Calculations use whole cents, because sums of decimal numbers aren't exact. Columns and texts have
// euro.

import { formatNumToLocal } from './numbers'

export function toCents(euro: number | null | undefined): number {
  return Math.round((euro || 0) * 100)
}

export function toEuro(cents: number): number {
  return cents / 100
}

/** A percentage of an amount, rounded half up unless `round` says otherwise. `percent` has at most two decimals. */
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
