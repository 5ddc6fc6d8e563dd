// Coupons, rewards, news, offers, banners and a push message. They run from last month until the end of next year.

import {
  vlDestinatarioCoupon,
  vlDestinatarioNotifica,
  vlPathFiles,
  vlSezioniApp,
  vlTipoCollegamento,
  vlTipoCoupon,
  vlTipoUtilizzo,
} from '../../valueLists/app'
import { inTown } from '../../library/dates'
import { KINDS } from './kinds'
import type { KindName } from './kinds'
import type { Pictures } from './pictures'
import { keyOf } from './rows'
import type { Rows } from './rows'
import { TENANT } from './tenant'
import { both, fileName } from './texts'

const { UrlEsterno, SezioneInterna, Negozio } = vlTipoCollegamento
/**
 * Computes the key without looking for the shop. A name that differs from the one in `SHOPS` gives
 * a key that belongs to no row.
 */
const shopKey = (name: string): string => keyOf('Negozio', name)

/**
 * `title` and `text` hold the Italian and the English words in one string, for `both`. The title
 * also names the row, so two promotions of one table need different titles.
 */
interface Promotion {
  title: string
  text: string
  /** The kind of shop whose colours and icons are used for the picture. */
  kind: KindName
  /**
   * Decides how `link` is read: a web address for `UrlEsterno`, a section of the app for
   * `SezioneInterna`, the key of a shop for `Negozio`.
   */
  type: number
  link: string
}

const NEWS: readonly (Promotion & { more: string })[] = [
  {
    title: 'Il mercato del sabato / The Saturday market',
    text: 'Da questa settimana in piazza fino alle 14 / From this week on the square until 2 pm',
    more: 'Venti banchi di frutta, fiori e formaggi: vieni a trovarci, oppure ordina dai negozi intorno alla piazza. / Twenty stalls with fruit, flowers and cheeses: come and see us, or order from the shops around the square.',
    kind: 'gastronomia',
    type: SezioneInterna,
    link: vlSezioniApp.AttivitaCommerciali,
  },
  {
    title: 'Le torte su misura / Cakes made for you',
    text: 'Apre l’Atelier delle Torte / The Atelier delle Torte opens',
    more: 'Si prenota dall’app: scegli per quante persone, la crema e il giorno. / Book in the app: choose for how many people, the cream and the day.',
    kind: 'pasticceria',
    type: Negozio,
    link: shopKey('Atelier delle Torte'),
  },
  {
    title: 'Fattorini in bicicletta / Couriers on bicycles',
    text: 'Più silenzio e meno attese / More quiet and less waiting',
    more: 'Diecimila consegne senza una goccia di benzina. Grazie a tutti quelli che ordinano vicino a casa! / Ten thousand deliveries without a drop of petrol. Thanks to everybody who orders close to home!',
    kind: 'artigiani',
    type: UrlEsterno,
    link: 'https://www.borgochiaro.test',
  },
]

/**
 * An offer here also produces a push message with the same texts and link, see `addPromotions`.
 */
const OFFERS: readonly Promotion[] = [
  {
    title: 'Venerdì pizza / Pizza Friday',
    text: 'Da Gino, con il codice VENERDI / At Da Gino, with the code VENERDI',
    kind: 'pizzeria',
    type: Negozio,
    link: shopKey('Da Gino'),
  },
]

const BANNERS: readonly Promotion[] = [
  {
    title: 'Fiori per chi vuoi / Flowers for somebody you like',
    text: 'Consegna in giornata / Delivered the same day',
    kind: 'fiori',
    type: UrlEsterno,
    link: 'https://fiori.borgochiaro.test',
  },
  {
    title: 'Gelato a domicilio / Ice cream at home',
    text: 'In vaschetta, e non si scioglie / In a tub, and it doesn’t melt',
    kind: 'gelateria',
    type: UrlEsterno,
    link: 'https://gelato.borgochiaro.test',
  },
]

/**
 * `name` is both the text that customers read and the name from which the key is made, so
 * rewording a reward gives it another key.
 */
const REWARDS = [
  { name: 'Un caffè al Bar Centrale / A coffee at Bar Centrale', points: 5, icon: 'hot-beverage' },
  { name: 'Un mazzo di fiori / A bouquet', points: 20, icon: 'bouquet' },
  { name: 'Una bottiglia di vino / A bottle of wine', points: 30, icon: 'wine-glass' },
  { name: 'Cena per due / Dinner for two', points: 100, icon: 'fork-and-knife-with-plate' },
] as const

interface Coupon {
  code: string
  shop: string
  text: string
  /**
   * A coupon has either `percent` or `euro`. If both were set, `percent` would win.
   */
  percent?: number
  euro?: number
  /**
   * The least that an order must come to, not a date as in `addPromotions`. It is 0 if left out.
   */
  from?: number
  isHidden?: boolean
  isForAda?: boolean
  isUsed?: boolean
}

/**
 * The codes must differ, because the key of a coupon is made from its code. Between them the
 * entries cover a percentage, a fixed amount, a minimum, a personal, a hidden and a used coupon.
 */
const COUPONS: readonly Coupon[] = [
  { code: 'VENERDI', shop: 'Da Gino', text: 'Sconto del 15 % / 15 % off', percent: 15, from: 20 },
  { code: 'BENVENUTO', shop: 'Osteria del Pozzo', text: 'Benvenuto: 5 € / Welcome: €5', euro: 5, from: 25 },
  { code: 'FIORI10', shop: 'Fioreria Conti', text: 'Sconto del 10 % / 10 % off', percent: 10 },
  {
    code: 'PERADA',
    shop: 'Da Gino',
    text: 'Un regalo per Ada: 4 € / A present for Ada: €4',
    euro: 4,
    isForAda: true,
  },
  {
    code: 'SEGRETO',
    shop: 'Sakura',
    text: 'Per gli amici: 20 % / For friends: 20 %',
    percent: 20,
    isHidden: true,
  },
  { code: 'FINITO', shop: 'Da Gino', text: 'Già usato / Already used', euro: 3, isUsed: true },
]

/** `customer`: the key of the login that gets the personal coupons. */
export function addPromotions(rows: Rows, pictures: Pictures, now: Date, customer: string): void {
  // With `now` on 15 May 2024, `from` is the start of 15 April 2024 and `to` the start of 31
  // December 2025. `endOf` gives the last moment of the year, and `startOf` then goes back to the
  // beginning of that day.
  const from = inTown(now).subtract(1, 'month').startOf('day').toISOString()
  const to = inTown(now).add(1, 'year').endOf('year').startOf('day').toISOString()
  // News, banners and offers share these column names. Rewards and coupons have other names for
  // the same two dates, so they get them separately.
  const period = { IDApp: TENANT, DataInizio: from, DataFine: to }
  const linkOf = ({ type, link }: Promotion) => ({ Tipo: type, Link: link })
  // Calling this also draws the picture into `folder`. The file name is a plain string, which
  // `addTexts` puts into the rows of all languages, while the results of `both` are divided by
  // language.
  const textsOf = (folder: string, promotion: Promotion) => ({
    Titolo: both(promotion.title),
    Descrizione: both(promotion.text),
    Immagine: drawPromotion(pictures, folder, promotion),
  })
  // The inner `rows.add` runs before `addTexts`, as arguments are evaluated first. So `News` comes
  // before `NewsLingua` in the order in which the tables are written. `textsOf` doesn't fit here,
  // since news have a subtitle and call their picture `Immagine1`.
  for (const news of NEWS)
    rows.addTexts('NewsLingua', 'IDNews', rows.add('News', news.title, { ...period, ...linkOf(news) }), {
      Titolo: both(news.title),
      Sottotitolo: both(news.text),
      Descrizione: both(news.more),
      Immagine1: drawPromotion(pictures, vlPathFiles.News, news),
    })
  for (const banner of BANNERS) {
    const key = rows.add('Banner', banner.title, { ...period, ...linkOf(banner), Attiva: true })
    rows.addTexts('BannerLingua', 'IDBanner', key, textsOf(vlPathFiles.Banner, banner))
  }
  for (const offer of OFFERS) {
    const key = rows.add('Offerta', offer.title, { ...period, ...linkOf(offer), Attiva: true })
    rows.addTexts('OffertaLingua', 'IDOfferta', key, textsOf(vlPathFiles.Offerta, offer))
    // The message is entered as already sent, with the start of the period as its date. It can
    // have the same name as the offer because the table is part of what `keyOf` hashes.
    const message = rows.add('Notifica', offer.title, {
      ...linkOf(offer),
      IDApp: TENANT,
      DataInvio: from,
      OraInvio: 12,
      DataInviata: from,
      Inviata: true,
      Destinatario: vlDestinatarioNotifica.Tutti,
    })
    // The picture is drawn a second time, because messages have a folder of their own.
    rows.addTexts('NotificaLingua', 'IDNotifica', message, textsOf(vlPathFiles.Notifica, offer))
  }
  for (const { name, points, icon } of REWARDS) {
    const reward = rows.add('Premio', name, {
      IDApp: TENANT,
      Punti: points,
      DataDa: from,
      DataA: to,
      Immagine: pictures.tile(vlPathFiles.Premio, icon, ['#fff3c4', '#ffc700']),
    })
    rows.addTexts('PremioLingua', 'IDPremio', reward, { Descrizione: both(name) })
  }
  // Coupons come last and refer to shops and to the customer's login by key, so those rows have to
  // be added before this function is called.
  for (const coupon of COUPONS) addCoupon(rows, coupon, { ValiditaDal: from, ValiditaAl: to }, customer)
}

function drawPromotion(pictures: Pictures, folder: string, { title, kind }: Promotion): string {
  const { colours, scene } = KINDS[kind]
  // The name comes from the Italian title alone, so a change to the English one leaves the file
  // name as it is. Within a folder, titles that give the same file name would share one picture.
  return pictures.scene(folder, fileName(both(title).ITA), colours, scene)
}

function addCoupon(
  rows: Rows,
  { code, shop, text, percent, euro, from = 0, isHidden, isForAda, isUsed = false }: Coupon,
  validity: { ValiditaDal: string; ValiditaAl: string },
  customer: string,
): void {
  // VENERDI becomes a percentage of 15 with a minimum of 20, for everybody and for repeated use.
  // PERADA has no percentage, so it becomes an amount of 4 with a minimum of 0, tied to the
  // customer's login and good for one use. FINITO is for everybody, but is marked as used and so
  // also counts as a coupon for one use.
  const coupon = rows.add('Coupon', code, {
    ...validity,
    IDApp: TENANT,
    CodeCoupon: code,
    IDNegozio: shopKey(shop),
    Tipo: percent ? vlTipoCoupon.Percentuale : vlTipoCoupon.Importo,
    Valore: percent ?? euro,
    SpesaMinima: from,
    Destinatario: isForAda ? vlDestinatarioCoupon.Utente : vlDestinatarioCoupon.Tutti,
    IDUtente: isForAda ? customer : null,
    TipoUtilizzo: isForAda || isUsed ? vlTipoUtilizzo.SolaVolta : vlTipoUtilizzo.Continuativo,
    Usato: isUsed,
    Visibile: !isHidden,
  })
  rows.addTexts('CouponLingua', 'IDCoupon', coupon, { Descrizione: both(text) })
}
