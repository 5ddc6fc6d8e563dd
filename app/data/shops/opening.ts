// Whether a shop is closed for some days, and what customers read about its next delivery.

import type { Translate } from '../../../runtime'
import { formatData, isBetWeen, isSameDay, startOfDay } from '../../library/dates'
import type { DateValue } from '../../library/dates'
import { toCapitalize } from '../../library/texts'
import { inItalian } from '../../library/translation'
import { nextBand, nextDays } from './timeBands'
import type { DayBand, NextBand } from './timeBands'

/** A closure. The shop is closed on the first day, on the last day, and in between. */
export interface ClosedPeriod {
  readonly DataDal: Date | null
  readonly DataAl: Date | null
  readonly Attivo: boolean | null
}

export function currentClosure<C extends ClosedPeriod>(
  closures: readonly C[],
  now: DateValue = Date.now(),
): C | undefined {
  return closures.find(
    ({ DataDal, DataAl, Attivo }) => Attivo && DataDal && DataAl && isBetWeen(now, DataDal, DataAl),
  )
}

/** Why nothing can be ordered for a day within it. */
export function refusalDuring(
  { DataDal, DataAl }: ClosedPeriod,
  { translate = inItalian, language = 'it' }: Reader = {},
): string {
  const [dal, al] = [DataDal, DataAl].map((day) => formatData(day!, 'D MMMM', language))
  return translate(CHIUSO_IN_DATA, { dal, al })
}

/** How many products a shop has, counting active ones in active categories. */
export interface ProductCounts {
  readonly nProd: number
  readonly nProdPren: number
  readonly nProdNonPren: number
  readonly nProdWhatsapp: number
}

export interface OpeningData {
  readonly closures: readonly ClosedPeriod[]
  readonly bands: readonly DayBand[]
  readonly products: ProductCounts
}

/** The modules that the tenant has switched on. */
export interface Modules {
  readonly MdlChiusura: boolean | null
  readonly MdlOrarioPreordina: boolean | null
}

export interface Opening {
  Chiuso: boolean
  ConsegnaOggi: boolean
  /** May contain bold words. Missing when the tenant doesn't show such texts. */
  MsgApertura?: string
}

/** Why nobody can order there now. */
export const NEGOZIO_CHIUSO = { t: 'Questo negozio è chiuso attualmente.' }

const CHIUSO_IN_DATA = { t: "Questo negozio è chiuso dal @dal al @al: scegli un'altra data." }
const CHIUSO = { id: '2dOSDWqYlelt+AIqfW7Sbg==', t: 'CHIUSO' }
const PREORDINA = { id: 'yb0fFOz+K3G9+vccygGi5w==', t: 'Preordina per le <b>@dalle</b> @giorno' }
const DI_GIORNO = { id: 'YdQt2NCGudwsw3aMkokzEQ==', t: 'di @quando' }
const DOMANI = { t: 'domani' }

/** Texts for shops whose goods aren't delivered in time bands. The first one that fits is used. */
const LABELS = [
  {
    text: { id: 'pNKFPf5fdfrnejAbjvO9cw==', t: 'SCOPRI ORA' },
    fits: ({ nProd }: ProductCounts) => nProd === 0,
  },
  {
    text: { id: 'rxKXi7S7QY349vhATXcb+Q==', t: 'PRENOTA' },
    fits: ({ nProdPren, nProdNonPren }: ProductCounts) => nProdPren > 0 && nProdNonPren === 0,
  },
  {
    text: { id: 'rqCDpiG4CslwGBos4nuZSg==', t: 'Chatta su Whatsapp' },
    fits: ({ nProd, nProdWhatsapp }: ProductCounts) => nProdWhatsapp === nProd,
  },
]

/** `language`: the language of the weekdays' names. */
interface Reader {
  readonly translate?: Translate
  readonly language?: string
}

/**
 * What customers read about shops at one moment. `now`: that moment. Most shops of a list deliver next in the same few
 * bands, whose texts are made once.
 */
export function openingAt(
  { MdlChiusura, MdlOrarioPreordina }: Modules,
  now: DateValue = Date.now(),
  reader: Reader = {},
): (data: OpeningData) => Opening {
  const { translate = inItalian } = reader
  const days = nextDays(now)
  const texts = new Map<string, string>()
  const textFor = (next: NextBand): string => {
    const key = `${next.date.valueOf()} ${next.band.Dalle!.getTime()}`
    const text = texts.get(key) ?? preorderFor(next, now, reader)
    texts.set(key, text)
    return text
  }
  return ({ closures, bands, products }) => {
    const isClosed = (date: DateValue): boolean =>
      MdlChiusura === true && currentClosure(closures, date) !== undefined
    if (isClosed(now)) return { Chiuso: true, ConsegnaOggi: false, MsgApertura: translate(CHIUSO) }
    if (!MdlOrarioPreordina) return { Chiuso: false, ConsegnaOggi: false }
    const next = nextBand(bands, now, isClosed, days)
    const label = LABELS.find(({ fits }) => fits(products))
    return {
      Chiuso: false,
      ConsegnaOggi: next !== undefined && isSameDay(next.date, now),
      MsgApertura: label ? translate(label.text) : next ? textFor(next) : '',
    }
  }
}

function preorderFor(
  { band, date }: NextBand,
  now: DateValue,
  { translate = inItalian, language = 'it' }: Reader,
): string {
  const tomorrow = startOfDay(now).add(1, 'day')
  const when = isSameDay(date, tomorrow)
    ? translate(DOMANI)
    : toCapitalize(formatData(date, 'dddd', language))
  return translate(PREORDINA, {
    dalle: formatData(band.Dalle!, 'HH:mm'),
    giorno: isSameDay(date, now) ? '' : translate(DI_GIORNO, { quando: when }),
  })
}
