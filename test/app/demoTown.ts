// The town that `npm start` puts into an empty database of its own, so that a newcomer has something to look at.

/** By it the page of a plain browser knows which town it shows. */
export const DEMO_LAUNCHER = 'demo-town'

/** The page shows it to everybody: it opens nothing but the invented shops. */
export const DEMO_LOGIN = { username: 'prova', password: 'bottega' }

const TRADES = [
  'Forno',
  'Macelleria',
  'Enoteca',
  'Gelateria',
  'Trattoria',
  'Pasticceria',
  'Libreria',
  'Fioraio',
  'Merceria',
]
const PEOPLE = ['Bianchi', 'Conti', 'Ferri', 'Gallo', 'Moretti']

/** 45 of them. */
export const DEMO_SHOPS: readonly string[] = TRADES.flatMap((trade) =>
  PEOPLE.map((name) => `${trade} ${name}`),
)
