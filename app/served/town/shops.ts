// The 45 shops of the town.

import type { FeesName, HoursName } from './habits'
import type { KindName } from './kinds'

export interface Shop {
  name: string
  kind: KindName
  street: string
  number: number
  hours: HoursName
  fees: FeesName
  /** The home screen shows the shop. */
  isFeatured?: boolean
  /** The shop's picture among the app's own ones. For other shops one is drawn. */
  picture?: string
  /** The shop is closed from the first to the second of these days, counted from today. */
  closed?: readonly [from: number, to: number]
  /** The shop only delivers in the old town. */
  staysInCentre?: boolean
  /** The shop only makes things that customers have reserved. */
  takesBookingsOnly?: boolean
}

type Address = readonly [street: string, number: number]

const shop = (
  name: string,
  kind: KindName,
  [street, number]: Address,
  hours: HoursName,
  fees: FeesName,
  more: Partial<Shop> = {},
): Shop => ({ name, kind, street, number, hours, fees, ...more })

export const SHOPS: readonly Shop[] = [
  shop('Da Gino', 'pizzeria', ['Via Roma', 12], 'allDay', 'fromThirty', {
    isFeatured: true,
    picture: 'da-gino',
  }),
  shop('Vesuvio', 'pizzeria', ['Corso Italia', 41], 'evening', 'both', { isFeatured: true }),
  shop('Il Forno a Legna', 'pizzeria', ['Via Mazzini', 88], 'evening', 'nearby'),
  shop('Al Vicolo Stretto', 'pizzeria', ['Vicolo Stretto', 5], 'evening', 'free', { staysInCentre: true }),
  shop('Pizza e Fantasia', 'pizzeria', ["Via dell'Ospedale", 30], 'allDay', 'flat'),
  shop('La Lanterna', 'pizzeria', ['Via dei Mulini', 77], 'evening', 'fromThirty', { closed: [-2, 5] }),
  shop('Pizzeria del Ponte', 'pizzeria', ['Via del Ponte', 14], 'evening', 'both'),

  shop('Osteria del Pozzo', 'trattoria', ['Vicolo del Pozzo', 3], 'meals', 'fromThirty', {
    isFeatured: true,
  }),
  shop('Trattoria da Rosa', 'trattoria', ['Via Garibaldi', 52], 'meals', 'nearby', { isFeatured: true }),
  shop('Al Mulino Vecchio', 'trattoria', ['Via dei Mulini', 120], 'meals', 'both'),
  shop('La Cucina di Ida', 'trattoria', ['Via San Marco', 61], 'meals', 'flat', { staysInCentre: true }),
  shop('Locanda San Marco', 'trattoria', ['Via San Marco', 9], 'evening', 'free'),

  shop('Sakura', 'sushi', ['Corso Italia', 96], 'meals', 'fromThirty', { isFeatured: true }),
  shop('Hoshi', 'sushi', ['Via Cavour', 33], 'evening', 'both'),
  shop('Koi', 'sushi', ['Viale dei Tigli', 58], 'allDay', 'nearby'),

  shop('Burger Borgo', 'burger', ['Piazza del Mercato', 8], 'allDay', 'flat', { isFeatured: true }),
  shop('Brace e Birra', 'burger', ['Via della Stazione', 47], 'evening', 'fromThirty'),
  shop('Panino Mio', 'burger', ['Via Dante', 70], 'allDay', 'nearby'),

  shop('Forno Bianchi', 'forno', ['Via dei Fornai', 21], 'early', 'nearby', {
    isFeatured: true,
    picture: 'forno-bianchi',
  }),
  shop('Panificio dei Mulini', 'forno', ['Via dei Mulini', 31], 'early', 'flat'),
  shop('Il Pane di Elena', 'forno', ['Via Leopardi', 44], 'early', 'free', { staysInCentre: true }),
  shop('Forno Antico', 'forno', ['Via Verdi', 15], 'early', 'both', { closed: [12, 19] }),

  shop('Dolce Vita', 'pasticceria', ['Corso Italia', 130], 'early', 'fromThirty', { isFeatured: true }),
  shop('La Meringa', 'pasticceria', ['Via Cavour', 81], 'early', 'nearby'),
  shop('Zucchero a Velo', 'pasticceria', ['Via degli Orti', 25], 'shop', 'flat'),
  shop('Atelier delle Torte', 'pasticceria', ['Via Leopardi', 102], 'weekend', 'free', {
    takesBookingsOnly: true,
  }),

  shop('Gelateria Moretti', 'gelateria', ['Piazza del Mercato', 21], 'allDay', 'both', {
    isFeatured: true,
    picture: 'gelateria-moretti',
  }),
  shop('Crema e Cacao', 'gelateria', ['Viale dei Tigli', 12], 'allDay', 'flat'),
  shop('Il Pinguino', 'gelateria', ['Via della Stazione', 90], 'allDay', 'nearby'),

  shop('Fioreria Conti', 'fiori', ['Via Mazzini', 40], 'shop', 'fromThirty', {
    isFeatured: true,
    picture: 'fioreria-conti',
  }),
  shop('Il Giardino di Anna', 'fiori', ['Via Garibaldi', 137], 'shop', 'both'),
  shop('Petali', 'fiori', ["Via dell'Ospedale", 72], 'early', 'flat'),
  shop('Vivaio degli Orti', 'fiori', ['Via degli Orti', 80], 'weekend', 'nearby'),

  shop('Enoteca Gallo', 'enoteca', ['Corso Italia', 170], 'shop', 'free', {
    isFeatured: true,
    picture: 'enoteca-gallo',
  }),
  shop('Cantina del Borgo', 'enoteca', ['Via dei Fornai', 66], 'shop', 'fromThirty'),
  shop('La Botte', 'enoteca', ['Via Dante', 121], 'evening', 'flat'),
  shop('Il Colle', 'enoteca', ['Strada del Colle', 90], 'weekend', 'both'),

  shop('Salumeria Ferri', 'gastronomia', ['Via Roma', 55], 'shop', 'fromThirty', { isFeatured: true }),
  shop('La Dispensa', 'gastronomia', ['Via Verdi', 101], 'shop', 'nearby'),
  shop('Sapori della Valle', 'gastronomia', ['Strada della Valle', 60], 'early', 'both'),

  shop('Libreria Leopardi', 'libreria', ['Via Leopardi', 7], 'shop', 'free', { isFeatured: true }),
  shop('Stampa Subito', 'libreria', ['Via della Stazione', 22], 'shop', 'flat'),

  shop('Legno Vivo', 'artigiani', ['Via San Marco', 118], 'shop', 'flat'),
  shop('Terra e Fuoco', 'artigiani', ['Vicolo del Pozzo', 11], 'shop', 'free'),

  shop('Bar Centrale', 'bar', ['Piazza del Mercato', 1], 'allDay', 'nearby', {
    isFeatured: true,
    staysInCentre: true,
  }),
]
