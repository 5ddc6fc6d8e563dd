// Operations of the back office on shops. Visitors can't call them.

import { translatorOf } from '../../../runtime'
import type { Collection, Document, Session } from '../../../runtime'
import type { Esito } from '../../library/esitoFx'
import { inTown } from '../../library/dates'
import { vlTipoConsegna } from '../../valueLists/app'
import { Esercente } from '../accounts/esercente'
import { createProfile } from '../accounts/createProfile.cloud'
import { Appl } from '../tenants/appl'
import { textForUser } from '../base/texts'
import { checkTexts } from '../shops/shopChecks'
import { freeDelivery, lowestCost } from '../shops/deliveryCost'
import { deliversNow } from '../shops/timeBands'
import { servedBands } from '../shops/servedBands.cloud'
import { VFasceOrarie } from '../shops/fasciaOraria'
import type { Negozio } from '../shops/negozio'
import type { NegozioLingua } from '../shops/negozioLingua'
import { NegozioTipoConsegna } from '../shops/negozioTipoConsegna'
import type { OrarioConsegnaNegozio } from '../shops/orarioConsegnaNegozio'
import { loadTariff } from '../shops/tariff.cloud'

const ESERCENTE_GENERATO = { t: 'Esercente generato correttamente' }
const ESERCENTE_A_MANO = {
  t: "Non è stato possibile salvare l'esercente.<br>È necessario crearlo manualmente nell'apposita sezione.",
}

export function getNegLingua(negozio: Negozio): Promise<NegozioLingua> {
  return textForUser(negozio.collTesto)
}

/** Gives a new shop all kinds of delivery, switched off. */
export function creaTipoConsegna(negozio: Negozio): void {
  const { Domicilio, Asporto, Prenotazione } = vlTipoConsegna
  for (const TipoConsegna of [Domicilio, Asporto, Prenotazione])
    negozio.collTipoConsegna.insert({ TipoConsegna })
}

/** Lists of shops show the lowest cost of a delivery. This stores it, with all changes of the tiers. */
export async function setScaglioneMinimo(tipo: NegozioTipoConsegna): Promise<void> {
  // The tiers may have been changed before they were loaded. Their first load would undo that.
  await store(tipo)
  const [amountTiers, distanceTiers] = await Promise.all([
    tipo.collScaglione.load(),
    tipo.collScaglioneDistanza.load(),
  ])
  const tariff = { kind: tipo, amountTiers: [...amountTiers], distanceTiers: [...distanceTiers] }
  Object.assign(tipo, lowestCost(tariff))
  await store(tipo)
}

async function store(tipo: NegozioTipoConsegna): Promise<void> {
  if (!(await tipo.save())) throw new Error(tipo.getDocErrors())
}

export async function getConsegnaGratuita(negozio: Negozio): Promise<Esito> {
  const { app: session, Codice: IDNegozio } = negozio
  const sought = { IDNegozio, Attivo: true, TipoConsegna: vlTipoConsegna.Domicilio }
  const [tipo] = await NegozioTipoConsegna.loadCollection(session, sought)
  const tariff = tipo && (await loadTariff(session, IDNegozio, tipo.Codice))
  return freeDelivery(tariff ?? { kind: null, amountTiers: [], distanceTiers: [] }, translatorOf(session))
}

export async function checkTipoConsegna({ collTipoConsegna }: Negozio): Promise<boolean> {
  // What somebody is changing counts as it is.
  if (collTipoConsegna.length === 0) await collTipoConsegna.load({ reload: true })
  return [...collTipoConsegna].some(({ Attivo }) => Attivo)
}

/** Whether the shop takes orders now. The answer is also stored in its record. */
export async function canOrderNow(negozio: Negozio): Promise<boolean> {
  const isOpen = deliversNow(await servedBands(negozio.app, negozio.Codice), inTown())
  negozio.assignValue('bCanOrderNow', isOpen)
  return isOpen
}

/** Whether the shop's texts in the app's own language are complete. */
export async function checkRequiredFieldsNegozio(negozio: Negozio): Promise<Esito> {
  const app = await appOf(negozio)
  const testi = [...negozio.collTesto].find(({ IDLingua }) => IDLingua === app.IDLinguaDefault)
  return checkTexts(testi, translatorOf(negozio.app))
}

/** Makes the account of the merchant who works for the shop. He gets his password by mail. */
export async function addEsercente(negozio: Negozio): Promise<Esito> {
  const { app: session, IDApp, Email, Codice: IDNegozio, Nome } = negozio
  const { IDLinguaDefault: IDLingua } = await appOf(negozio)
  const esercente = new Esercente(session, { IDApp, Email, IDLingua, IDNegozio, Nome, Cognome: '.' })
  return createProfile(esercente, { created: ESERCENTE_GENERATO, byHand: ESERCENTE_A_MANO })
}

/** A row of the table in which a shop chooses its bands. It has all bands of the app, and marks those of the day. */
export async function bandsToChoose(
  session: Session,
  IDApp: string,
  giorno: number,
  orari: Iterable<OrarioConsegnaNegozio>,
): Promise<Collection<VFasceOrarie>> {
  const served = new Set(
    [...orari]
      .filter(({ Giorno, deleted }) => Giorno === giorno && !deleted)
      .map(({ IDFasciaOraria }) => IDFasciaOraria),
  )
  const fasce = await VFasceOrarie.loadCollection(session, { IDApp, Attivo: true })
  for (const fascia of fasce) fascia.assignValue('Edit', served.has(fascia.Codice))
  return fasce
}

interface WithTags extends Document {
  jsnTags: string | null
  readonly collTag: Collection<Document & { Tag: string | null }>
}

/** Writes the tags of a shop or product into the column that is searched. */
export function setJsonTags(record: WithTags): void {
  const kept = [...record.collTag].filter(({ deleted, hidden }) => !deleted && !hidden)
  record.jsnTags = JSON.stringify(kept.map(({ Tag }) => Tag))
}

async function appOf({ app: session, IDApp }: Negozio): Promise<Appl> {
  const app = await Appl.loadByKey(session, { Codice: IDApp })
  if (!app) throw new Error('The app of the shop is not there')
  return app
}
