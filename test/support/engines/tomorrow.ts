// Chooses the day of an order in the checkout.

import type { Visitor } from './visitor'

const DAY = 86_400_000

/** Late in the evening no hours are left today. */
export async function chooseTomorrow(visitor: Visitor): Promise<void> {
  const format = new Intl.DateTimeFormat('en', { timeZone: 'Europe/Rome', dateStyle: 'short' })
  const [today, tomorrow] = [Date.now(), Date.now() + DAY].map((time) => format.format(time).split('/'))
  const [month, day, year] = tomorrow!
  await visitor.tap('Data')
  if (year !== today![2]) await visitor.tap(`20${year}`)
  if (month !== today![0]) await visitor.tap(`[aria-label=Mese] > :nth-child(${month})`)
  await visitor.tap(`[aria-label=Giorno] > :nth-child(${day})`)
  await visitor.tap('Ok')
}
