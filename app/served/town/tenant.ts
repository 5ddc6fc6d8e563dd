// The town's app: its record, languages, texts, time bands, ways to pay, and the border of its deliveries.

import { vlPathFiles } from '../../valueLists/app'
import { CARD_KEYS, DISPATCH_KEY, SMS_ACCOUNT, SMS_SENDER } from '../../../tools/standIns/accounts'
import { toPosition } from '../../../tools/standIns/maps/addresses'
import { BANDS } from './habits'
import type { Pictures } from './pictures'
import type { Rows } from './rows'
import { TOWN } from '../../../tools/standIns/maps/streets'
import type { Place } from '../../../tools/standIns/maps/streets'
import { both, LANGUAGES } from './texts'

/**
 * Key of the town's row in "App". The languages, texts, delivery zone, time bands and ways to pay
 * all point to it through IDApp, and fillTown names the folder of the pictures after it, under
 * "filesApp". If it changes, paths that spell it out, as in the town's test, must change too.
 */
export const TENANT = 'vyk001'
/** The page of a plain browser finds the town by this id. */
export const LAUNCHER = 'borgochiaro'

const APP_NAME = `${TOWN.name} a casa`

/** Couriers only ride inside this border: neither up the hill nor to the end of the valley. */
const BORDER: readonly Place[] = [
  [-1900, -900],
  [-1900, 700],
  [-1300, 1500],
  [0, 1400],
  [1700, 1100],
  [2100, -1300],
  [0, -1400],
]

/**
 * Only collects: rows go into `rows` and pictures into `pictures`, both made by buildTown. Nothing
 * reaches the database or the disk until fillTown writes them, so an error thrown in here leaves
 * both untouched.
 */
export function addTenant(rows: Rows, pictures: Pictures): void {
  // Pairs names and codes by position: index 0 gives ITA with "Italiano", index 1 gives ENG with
  // "English". Both lists must keep the same order.
  for (const [index, name] of ['Italiano', 'English'].entries())
    rows.addPlain('Lingua', { Codice: LANGUAGES[index], Descrizione: name })
  const { lat, lng } = TOWN.centre
  // The names in MODULES are spread into the row as columns that are true. A column written after
  // the spread would override it, one written before would be overridden. The columns for live and
  // for test use hold the same values, so it makes no difference which of them is read.
  rows.addPlain('App', {
    Codice: TENANT,
    IDLauncher: LAUNCHER,
    Nome: APP_NAME,
    Email: 'info@borgochiaro.test',
    EmailCC: 'ordini@borgochiaro.test',
    Telefono: '0000 100100',
    NumeroWhatsapp: '+390000100100',
    Indirizzo: 'Piazza del Mercato 1',
    Cap: TOWN.postalCode,
    Citta: TOWN.name,
    PV: TOWN.province,
    IndirizzoGeo: `Piazza del Mercato 1, ${TOWN.postalCode}, ${TOWN.name} (${TOWN.province})`,
    Latitudine: lat,
    Longitudine: lng,
    Raggio: 2500,
    Colore: '#ffc700',
    Logo: pictures.copy(vlPathFiles.Appl, 'logo-text-white.png'),
    Logo2: pictures.copy(vlPathFiles.Appl, 'logo.jpg'),
    IDLinguaDefault: LANGUAGES[0],
    StripeSecretKey: CARD_KEYS.secret,
    StripeSecretKeyTest: CARD_KEYS.secret,
    PublishableKey: CARD_KEYS.publishable,
    PublishableKeyTest: CARD_KEYS.publishable,
    FidelityAttiva: true,
    FidelitySoglia: 10,
    Commissione: false,
    PercDelivery: 0,
    PercTakeAway: 0,
    PercPrenotazione: 0,
    ...Object.fromEntries(MODULES.map((name) => [name, true])),
    TknAttivo: true,
    TknTrackingLink: true,
    TwlAttivo: true,
    TwlApi: SMS_ACCOUNT.id,
    TwlToken: SMS_ACCOUNT.token,
    TwlTelefono: SMS_SENDER,
    TwlTelefonoTest: SMS_SENDER,
    MonoNegozio: false,
    MdlAgenzia: false,
    LinkPlayStore: 'https://play.borgochiaro.test',
    LinkAppleStore: 'https://apple.borgochiaro.test',
  })
  rows.addPlain('Config', { Codice: 1, TknAPI: DISPATCH_KEY, TknAPITest: DISPATCH_KEY })
  // The code of the language serves twice: as the name under which the row is added and as the
  // column IDLingua.
  for (const IDLingua of LANGUAGES) rows.add('AppLingua', IDLingua, { IDApp: TENANT, IDLingua, Attivo: true })
  rows.addTexts('AppTesto', 'IDApp', TENANT, appTexts(pictures))
  // The seven corners of BORDER are stored as seven lines of text in a single column.
  rows.add('ZoneConsegnaApp', 'Borgochiaro', {
    IDApp: TENANT,
    Descrizione: 'Dove arrivano i fattorini',
    FileXml: outline(BORDER),
  })
  addBands(rows)
  addPayments(rows)
}

/**
 * Each name becomes a column of the "App" row: 'MdlSms' turns into { MdlSms: true }. To switch a
 * module off, take its name out and write the column as false in addTenant. The list may stand
 * below addTenant because it is read only when that function runs.
 */
const MODULES = [
  'MdlTookan',
  'MdlNotifiche',
  'MdlOfferte',
  'MdlFidelity',
  'MdlCoupon',
  'MdlSms',
  'MdlNews',
  'MdlBanner',
  'MdlWhatsapp',
  'MdlChiusura',
  'MdlPrenotazione',
  'MdlOrarioPreordina',
] as const

/** A zone in the form in which its column stores it. */
export function outline(corners: readonly Place[]): string {
  // Latitude comes first: a corner at lat 44.5 and lng 10.25 becomes "44.5,10.25". The corners
  // keep their order, which is what gives the zone its shape. The first one isn't repeated at the
  // end, no line break follows the last, and an empty list gives an empty text.
  return corners
    .map(toPosition)
    .map(({ lat, lng }) => `${lat},${lng}`)
    .join('\n')
}

/**
 * The keys are columns of "AppTesto". `both` cuts at a slash with a space on either side, so 'Chi
 * siamo / Who we are' gives ITA "Chi siamo" and ENG "Who we are". A second such slash within a
 * text would lose what follows it. The mark %%numOrdine%% is kept as written and has to stand in
 * both halves.
 */
function appTexts(pictures: Pictures) {
  return {
    Condividi: both(
      'Ho scoperto l’app dei negozi di Borgochiaro: provala! / I have found the app of Borgochiaro’s shops: try it!',
    ),
    ImgCondividi: pictures.copy(vlPathFiles.Appl, 'shareImgDefault.jpg'),
    MailOrdineInizio: both(
      'Il negozio ha ricevuto il tuo ordine %%numOrdine%%. / The shop has received your order %%numOrdine%%.',
    ),
    MailOrderFine: both('A presto, e buon appetito! / See you soon, and enjoy!'),
    Titolo1: both('Chi siamo / Who we are'),
    Paragrafo1: both(
      'Quarantacinque negozi di Borgochiaro, un’app sola. / Forty-five shops of Borgochiaro, one app.',
    ),
    Titolo2: both('Come funziona / How it works'),
    Paragrafo2: both(
      'Scegli un negozio, riempi il carrello, decidi quando e dove: al resto pensiamo noi. / Choose a shop, fill your cart, decide when and where: we do the rest.',
    ),
    Titolo3: both('Chi consegna / Who delivers'),
    Paragrafo3: both(
      'I nostri fattorini girano in bicicletta, con qualunque tempo. / Our couriers ride bicycles, whatever the weather.',
    ),
    Privacy: both(
      'Usiamo i tuoi dati solo per consegnarti gli ordini. / We use your data for nothing but delivering your orders.',
    ),
    Recesso: both(
      'Puoi rendere i prodotti confezionati entro quattordici giorni. / You can return packaged products within fourteen days.',
    ),
    CondizioniVendita: both(
      'Il contratto è tra te e il negozio; i prezzi comprendono l’IVA. / The contract is between you and the shop; prices include VAT.',
    ),
  }
}

/**
 * Bands that aren't active get their rows too, with Attivo false. The band's own `name` is taken
 * as Descrizione, because `name` already stands for its key in BANDS.
 */
function addBands(rows: Rows): void {
  for (const [name, { from, to, isActive, name: Descrizione }] of Object.entries(BANDS)) {
    // The band is added first, since its texts refer to what `rows.add` gives back.
    const band = rows.add('FasciaOraria', name, { IDApp: TENANT, Dalle: from, Alle: to, Attivo: isActive })
    rows.addTexts('FasciaOrariaLingua', 'IDFasciaOraria', band, { Descrizione })
  }
}

/**
 * Each way to pay is named by its whole text in two languages, which `both` splits only for the
 * description.
 */
function addPayments(rows: Rows): void {
  const ways = ['Carta di credito / Credit card', 'Contanti / Cash', 'POS / Card reader']
  for (const [index, name] of ways.entries()) {
    // Only the first way counts as Carta, so credit card must stay at the head of the list. Cash
    // and the card reader get false.
    const way = rows.add('ModalitaPagamento', name, { IDApp: TENANT, Carta: index === 0, Attivo: true })
    rows.addTexts('ModalitaPagamentoLingua', 'IDModalita', way, { Descrizione: both(name) })
  }
}
