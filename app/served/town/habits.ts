// When shops deliver, and what it costs.

import { both } from './texts'
import type { Text } from './texts'

/**
 * A span of time in which a shop can deliver. Both times are written as `HH:MM` with leading
 * zeros.
 */
export interface Band {
  from: string
  to: string
  name: Text
  /**
   * True unless `band` is told otherwise. Only the market band is inactive, and none of the
   * `HOURS` below uses it.
   */
  isActive: boolean
}

/**
 * Takes the name as one string, Italian before the slash and English after it, and leaves the
 * splitting to `both`.
 */
const band = (from: string, to: string, name: string, isActive = true): Band => ({
  from,
  to,
  name: both(name),
  isActive,
})

/**
 * Several bands share each of these names, so a name doesn't identify a band. Use the key in
 * `BANDS` for that.
 */
const APERITIF = 'Aperitivo / Aperitif'
const DINNER = 'Cena / Dinner'
const NIGHT = 'Dopocena / Late evening'

/**
 * All time bands of the town. Those of the evening are short: one that has begun takes no orders any more, and hungry
 * people order late.
 */
export const BANDS = {
  breakfast: band('07:30', '09:00', 'Colazione / Breakfast'),
  morning: band('09:30', '11:30', 'Mattina / Morning'),
  lunch: band('12:00', '13:00', 'Pranzo / Lunch'),
  lateLunch: band('13:00', '14:30', 'Pranzo tardi / Late lunch'),
  afternoon: band('15:00', '17:00', 'Pomeriggio / Afternoon'),
  at1730: band('17:30', '18:00', APERITIF),
  at1800: band('18:00', '18:30', APERITIF),
  at1830: band('18:30', '19:00', APERITIF),
  at1900: band('19:00', '19:30', DINNER),
  at1930: band('19:30', '20:00', DINNER),
  at2000: band('20:00', '20:30', DINNER),
  at2030: band('20:30', '21:00', DINNER),
  at2100: band('21:00', '21:30', DINNER),
  at2130: band('21:30', '22:00', NIGHT),
  at2200: band('22:00', '22:30', NIGHT),
  at2230: band('22:30', '23:00', NIGHT),
  market: band('06:00', '07:00', 'Mercato / Market', false),
} as const

/**
 * Derived from the keys, so a band that is renamed or removed above turns every use of its old
 * name into a type error.
 */
export type BandName = keyof typeof BANDS

/**
 * A weekly pattern: the same bands apply on each of its days. A shop with other bands on some days
 * can't be described with it.
 */
export interface Hours {
  /** 0 for Sunday. */
  days: readonly number[]
  /**
   * Keys of `BANDS`, not times, so a changed band changes for every pattern that names it.
   */
  bands: readonly BandName[]
  /**
   * This text and the next are written by hand. Nothing derives them from the days and bands, so
   * they have to be changed together.
   */
  open: Text
  delivers: Text
}

/**
 * `as const` keeps the names as literals. As plain strings, they wouldn't fit `BandName` when they
 * are spread into `HOURS`.
 */
const FOR_APERITIF = ['at1730', 'at1800', 'at1830'] as const
const FOR_DINNER = ['at1900', 'at1930', 'at2000', 'at2030', 'at2100'] as const
const AT_NIGHT = ['at2130', 'at2200', 'at2230'] as const

/**
 * The numbers are those of JavaScript's `getDay`, where Monday is 1. So `NOT_MONDAY` lacks 1, and
 * `WORKING_DAYS` lacks 0 but includes Saturday.
 */
const EVERY_DAY = [0, 1, 2, 3, 4, 5, 6]
const NOT_MONDAY = [0, 2, 3, 4, 5, 6]
const WORKING_DAYS = [1, 2, 3, 4, 5, 6]

/**
 * `satisfies` checks each entry against `Hours` but keeps the keys, from which `HoursName` is
 * made. An annotation with `Record<string, Hours>` would widen that type to any string.
 */
export const HOURS = {
  evening: {
    days: NOT_MONDAY,
    bands: [...FOR_DINNER, ...AT_NIGHT],
    open: both('Da martedì a domenica, 18:00 – 23:30 / Tuesday to Sunday, 6 pm – 11.30 pm'),
    delivers: both('Da martedì a domenica, 19:00 – 23:00 / Tuesday to Sunday, 7 pm – 11 pm'),
  },
  meals: {
    days: EVERY_DAY,
    bands: ['lunch', 'lateLunch', ...FOR_DINNER],
    open: both(
      'Tutti i giorni, 11:30 – 15:00 e 18:30 – 22:30 / Every day, 11.30 am – 3 pm and 6.30 pm – 10.30 pm',
    ),
    delivers: both('Tutti i giorni a pranzo e a cena / Every day for lunch and dinner'),
  },
  shop: {
    days: WORKING_DAYS,
    bands: ['morning', 'afternoon', ...FOR_APERITIF],
    open: both(
      'Da lunedì a sabato, 9:00 – 12:30 e 15:00 – 19:30 / Monday to Saturday, 9 am – 12.30 pm and 3 pm – 7.30 pm',
    ),
    delivers: both('Da lunedì a sabato, mattina e pomeriggio / Monday to Saturday, mornings and afternoons'),
  },
  early: {
    days: EVERY_DAY,
    bands: ['breakfast', 'morning', 'lunch', 'afternoon'],
    open: both('Tutti i giorni, 7:00 – 19:00 / Every day, 7 am – 7 pm'),
    delivers: both('Tutti i giorni, dalla colazione alle 17:00 / Every day, from breakfast to 5 pm'),
  },
  allDay: {
    days: EVERY_DAY,
    bands: ['lunch', 'lateLunch', 'afternoon', ...FOR_APERITIF, ...FOR_DINNER, ...AT_NIGHT],
    open: both('Tutti i giorni, 11:00 – 24:00 / Every day, 11 am – midnight'),
    delivers: both('Tutti i giorni, 12:00 – 23:00 / Every day, noon – 11 pm'),
  },
  weekend: {
    days: [0, 5, 6],
    bands: ['morning', 'afternoon'],
    open: both('Da venerdì a domenica, 10:00 – 18:00 / Friday to Sunday, 10 am – 6 pm'),
    delivers: both('Da venerdì a domenica / Friday to Sunday'),
  },
} satisfies Record<string, Hours>

/** The lower limit, the upper limit and the cost. The last tier has no upper limit. */
type Tier = readonly [from: number, to: number, cost: number]

/**
 * The delivery costs of a shop, with amounts in euros. An empty tier list means that the cost
 * doesn't depend on that measure.
 */
export interface Fees {
  fixed: number
  /**
   * Tiers by the order's amount, in rising order. Each begins a cent above the end of the one
   * before, so an amount in whole cents fits exactly one. In `fromThirty`, 14.99 costs 3.50, while
   * 15 costs 2.
   */
  byEuro: readonly Tier[]
  /**
   * Tiers by distance, built in the same way. In `nearby`, 700 metres cost nothing and 1200 metres
   * cost 1.50.
   */
  byMetres: readonly Tier[]
  /**
   * The smallest order, in euros. 0 sets no minimum.
   */
  minimum: number
  /**
   * Repeats figures from the tiers in words, so a changed limit or cost needs a changed text too.
   */
  info: Text
}

export const FEES = {
  free: {
    fixed: 0,
    byEuro: [],
    byMetres: [],
    minimum: 15,
    info: both('Consegna sempre gratuita / Delivery is always free'),
  },
  fromThirty: {
    fixed: 0,
    byEuro: [
      [0, 14.99, 3.5],
      [15, 29.99, 2],
      [30, 9999, 0],
    ],
    byMetres: [],
    minimum: 10,
    info: both('Consegna gratuita da 30 € / Free delivery from €30'),
  },
  nearby: {
    fixed: 0,
    byEuro: [],
    byMetres: [
      [0, 700, 0],
      [700.01, 1500, 1.5],
      [1500.01, 5000, 4],
    ],
    minimum: 0,
    info: both('Gratis entro 700 metri, poi da 1,50 € / Free within 700 metres, then from €1.50'),
  },
  both: {
    fixed: 0.5,
    byEuro: [
      [0, 24.99, 2],
      [25, 9999, 0],
    ],
    byMetres: [
      [0, 1000, 0],
      [1000.01, 5000, 2.5],
    ],
    minimum: 8,
    info: both('Il costo dipende da importo e distanza / The fee depends on amount and distance'),
  },
  flat: {
    fixed: 2.5,
    byEuro: [],
    byMetres: [],
    minimum: 5,
    info: both('Consegna a 2,50 € in tutta la città / Delivery for €2.50 in the whole town'),
  },
} satisfies Record<string, Fees>

/**
 * Other modules can name a pattern by its key, and the compiler rejects a key that isn't in
 * `HOURS`.
 */
export type HoursName = keyof typeof HOURS
export type FeesName = keyof typeof FEES
