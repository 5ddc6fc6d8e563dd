// Parts that both the checkout and the summary of an order use.

import { box, icon, item, label, text, translatorOf } from '../../../runtime'
import type { AnyElement, ElementOf, Session } from '../../../runtime'
import { formatData, startOfDay } from '../../library/dates'
import { formatNumToLocal } from '../../library/numbers'
import { vlStatoOrdine } from '../../valueLists/app'

const SCONTO = { t: 'Sconto' }
const OGGI = { t: 'Oggi' }
const DOMANI = { t: 'Domani' }

/** The heading of a section. */
export const band = (name: string) =>
  box({
    className: 'bg-color-gray-v4 px-3 py-2',
    children: { text: text({ type: 'p', text: name, className: 'font-13 text-uppercase m-0' }) },
  })

/** One detail of an order. The row has its name, a text for when it is missing, and its value. */
export const detailRow = (iconName: string, name: string, missing = '') =>
  item({
    type: missing ? 'button' : 'default',
    detail: 'none',
    wrapText: true,
    children: {
      icon: icon({ icon: iconName }),
      label: label({
        children: {
          titolo: text({ type: 'span', text: `${name} `, className: 'font-13 font-weight-semibold' }),
          missing: text({
            type: 'span',
            text: missing,
            textColor: 'danger',
            className: 'font-13 font-weight-semibold',
          }),
          chosen: text({ className: 'd-block' }),
        },
      }),
    },
  })

const amountRow = (name: string, className = '') =>
  box({
    children: {
      row: box({
        className: `d-flex justify-content-between ${className}`,
        children: {
          text: text({ type: 'h6', text: name }),
          amount: text({ type: 'h6', className: 'ml-2 text-right' }),
        },
      }),
    },
  })

export const amounts = () =>
  box({
    className: 'p-3',
    children: {
      Subtotale: amountRow('Subtotale'),
      ImportoCoupon: amountRow(SCONTO.t),
      CostoConsegna: amountRow('Costi di consegna'),
      TotaleOrdine: amountRow('Totale ordine', 'font-weight-semibold'),
    },
  })

export type DetailRow = ElementOf<typeof detailRow>
export type Amounts = ElementOf<typeof amounts>

/** Shows the value. Without one, the text for a missing value is shown. */
export function showDetail({ label }: DetailRow, value: string | null | undefined): void {
  label.missing.visible = !value
  label.chosen.innerText = value ?? ''
}

interface Sums {
  readonly IDCoupon: string | null
  readonly DescCoupon: string | null
  readonly ImportoCoupon: number | null
  readonly CostoConsegna: number | null
  readonly Totale: number | null
}

export function showAmounts(amounts: Amounts, subTotal: number | null, sums: Sums): void {
  amounts.Subtotale.row.amount.innerText = sum(subTotal)
  amounts.ImportoCoupon.visible = Boolean(sums.IDCoupon)
  amounts.ImportoCoupon.row.text.innerText = sums.DescCoupon || translatorOf(amounts.app)(SCONTO)
  amounts.ImportoCoupon.row.amount.innerText = `-\u00a0${sum(sums.ImportoCoupon)}`
  amounts.CostoConsegna.row.amount.innerText = sum(sums.CostoConsegna)
  amounts.TotaleOrdine.row.amount.innerText = sum(sums.Totale)
}

interface StatePlace extends Pick<AnyElement, 'app'> {
  innerText?: string | null
  style?: object
}

/** Shows the state in its colour. The colour is adapted so that it can be read on the page. */
export function showState(place: StatePlace, stato: string): void {
  const { n, d } = vlStatoOrdine.decodeValue(stato, place.app) ?? {}
  place.innerText = n ?? ''
  place.style = { color: `oklch(from ${d ?? '#000'} clamp(var(--darkest), l, var(--lightest)) c h)` }
}

export function euro(amount: number | null): string {
  return `€ ${formatNumToLocal(amount ?? 0, true)}`
}

/** In a column of sums, the amounts stand first. Words in their place may break, but no sum does. */
function sum(amount: number | null): string {
  return `${formatNumToLocal(amount ?? 0, true)}\u00a0€`
}

/** "Oggi", or "giovedì 24 dicembre". Another year is added. */
export function dayName(session: Session, day: Date): string {
  const days = startOfDay(day).diff(startOfDay(), 'days')
  if (days === 0 || days === 1) return translatorOf(session)(days === 0 ? OGGI : DOMANI)
  const isThisYear = startOfDay(day).isSame(startOfDay(), 'year')
  return formatData(day, isThisYear ? 'dddd D MMMM' : 'dddd D MMMM YYYY', session.langCode)
}
