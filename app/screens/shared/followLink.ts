// Opens the links of banners, news, offers and messages. They lead to an address, a section of the app, a shop or one
// of its products.

import { EndedError } from '../../../runtime'
import type { Session } from '../../../runtime'
import { formatHttpUrl } from '../../library/texts'
import { vlSezioniApp, vlTipoCollegamento } from '../../valueLists/app'
import { VCategoriaProdotto } from '../../data/catalogue/categoriaProdotto'
import { VProdotto } from '../../data/catalogue/vProdotto'
import { Negozio } from '../../data/shops/negozio'
import { Main } from '../navigation/main'
import type { OptionsOf, ScreenName } from '../navigation/screens'
import { ATTENDI, showMessage } from './messages'
import { whileLoading } from './waits'

/** `Tipo`: one of `vlTipoCollegamento`. It tells what `Link` contains. */
export interface Collegamento {
  readonly Tipo: number | null
  readonly Link: string | null
}

/** Opens the link. False when its destination no longer exists. */
type Follow = (session: Session, link: string) => Promise<boolean> | boolean

type OpenByItself = { [Name in ScreenName]: [] extends OptionsOf<Name> ? Name : never }[ScreenName]

/** What another app of the phone opens, as for "call us". */
const OF_OTHER_APP = /^(?:tel|mailto|sms):/i

const SCOMPARSO = { t: 'Quello che cerchi non è più disponibile' }

const SEZIONI: ReadonlyMap<string, OpenByItself> = new Map([
  [vlSezioniApp.AttivitaCommerciali, 'NegoziLista'],
  [vlSezioniApp.OrariConsegne, 'OrariConsegna'],
  [vlSezioniApp.Contatti, 'Contatti'],
  [vlSezioniApp.Info, 'Info'],
  [vlSezioniApp.News, 'NewsLista'],
  [vlSezioniApp.Condividi, 'Condividi'],
  [vlSezioniApp.Coupon, 'CouponLista'],
  [vlSezioniApp.Login, 'Login'],
  [vlSezioniApp.Registrazione, 'Registrazione'],
])

const TIPI: ReadonlyMap<number, Follow> = new Map<number, Follow>([
  [vlTipoCollegamento.UrlEsterno, openAddress],
  [
    vlTipoCollegamento.SezioneInterna,
    (session, link) => {
      Main.push(session, SEZIONI.get(link)!)
      return true
    },
  ],
  [
    vlTipoCollegamento.Prodotto,
    async (session, Codice) => {
      const objPro = await found(session, () => VProdotto.loadByKey(session, { Codice }))
      if (objPro) Main.push(session, 'ProdottoDettaglio', { objPro })
      return objPro !== null
    },
  ],
  [
    vlTipoCollegamento.Negozio,
    async (session, Codice) => {
      const obj = await found(session, () => Negozio.loadByKey(session, { Codice }))
      if (obj) Main.openShop(session, obj)
      return obj !== null
    },
  ],
  [
    vlTipoCollegamento.CategoriaProdotto,
    async (session, Codice) => {
      const objCat = await found(session, () => VCategoriaProdotto.loadByKey(session, { Codice }))
      const objNeg =
        objCat && (await found(session, () => Negozio.loadByKey(session, { Codice: objCat.IDNegozio })))
      if (objNeg) Main.push(session, 'ProdottiList', { objNeg, objCat })
      return objNeg !== null
    },
  ],
])

/** Whether a tap opens anything. */
export function leadsSomewhere({ Tipo, Link }: Collegamento): boolean {
  if (!Link) return false
  return (
    isAddress(Link) || (Tipo === vlTipoCollegamento.SezioneInterna ? SEZIONI.has(Link) : TIPI.has(Tipo ?? 0))
  )
}

export async function followLink(session: Session, link: Collegamento): Promise<void> {
  if (!leadsSomewhere(link)) return
  const { Tipo, Link } = link
  const follow = isAddress(Link!) ? openAddress : TIPI.get(Tipo!)!
  if (!(await follow(session, Link!))) await showMessage(session, SCOMPARSO)
}

/** Whoever is elsewhere by then stays there. The first screen isn't covered, since nothing leads back from it. */
async function found<T>(session: Session, load: () => Promise<T>): Promise<T> {
  const stack = Main.of(session)?.stack
  const top = stack?.top
  const answer = await ((stack?.length ?? 0) > 1 ? whileLoading(session, ATTENDI, load) : load())
  if (stack?.top !== top) throw new EndedError('The user has gone on')
  return answer
}

/** A banner can contain an address although its kind says something else. */
function isAddress(link: string): boolean {
  return /^https?:\/\//i.test(link) || OF_OTHER_APP.test(link)
}

async function openAddress(session: Session, link: string): Promise<boolean> {
  // Phones begin what somebody types with a capital.
  if (OF_OTHER_APP.test(link)) await session.open(link.replace(OF_OTHER_APP, (kind) => kind.toLowerCase()))
  else await session.open(formatHttpUrl(link), '_blank')
  return true
}
