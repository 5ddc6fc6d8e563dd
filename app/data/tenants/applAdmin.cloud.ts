// Operations of the back office on tenants. Visitors can't call them.

import { columnsIn, join, op, source, tableOf, translatorOf, value } from '../../../runtime'
import type { SavePhase, Session, ValidationReason } from '../../../runtime'
import * as catalogue from '../../tables/catalogueTables'
import * as shops from '../../tables/shopTables'
import { checkRegularEmail } from '../../library/checks'
import type { Esito } from '../../library/esitoFx'
import { pad } from '../../library/numbers'
import { GestoreApp } from '../accounts/gestoreApp'
import { createProfile } from '../accounts/createProfile.cloud'
import { EMAIL_IN_USO, normalized } from '../accounts/profile'
import { Utente } from '../accounts/utente'
import { Prodotto } from '../catalogue/prodotto'
import { requireColumns } from '../base/required'
import { loadSelected, select } from '../base/queries'
import { Appl } from './appl'
import { AppLingua } from './lingua'

/**
 * Checks and completes a tenant when it is saved, and does the work that goes with it: finding a
 * free code, switching off what depends on a module, offering a language and making the first
 * manager's account. Validation reports faults as errors on the columns, whereas a failure to
 * switch off products is thrown.
 */
const EMAIL_NON_CORRETTA = 'Email non corretta'
const GESTORE_GENERATO = { t: 'Gestore generato correttamente' }
const GESTORE_A_MANO = {
  t: "Non è stato possibile salvare il gestore.<br>È necessario crearlo manualmente nell'apposita sezione.",
}
const PERCENTUALI = ['PercDelivery', 'PercTakeAway', 'PercPrenotazione'] as const

/** Checks the app. A new one without a code gets the next free code. */
export async function validateApp(app: Appl, reason: ValidationReason): Promise<void> {
  if (reason !== 'save' || app.deleted) return
  const { app: session } = app
  const translate = translatorOf(session)
  if (app.inserted && !app.Codice) app.Codice = await getNuovoCodice(session)
  // Both addresses are normalized first, so that the checks and the search for an existing account
  // see the form that is saved.
  app.Email = normalized(app.Email)
  app.EmailCC = normalized(app.EmailCC)
  requireColumns(app, ['Email', 'Nome', 'IndirizzoGeo', 'Telefono', 'IDLinguaDefault'])
  if (!app.Raggio) requireColumns(app, ['Raggio'])
  for (const column of ['Email', 'EmailCC'] as const)
    if (app[column] && !checkRegularEmail(app[column])) app.setError(EMAIL_NON_CORRETTA, column)
  // `addGestore` makes the manager's account with this address, so a new app needs one that no
  // user has yet.
  if (app.inserted && app.Email && (await Utente.loadCollection(session, { Email: app.Email })).length > 0)
    app.setError(translate(EMAIL_IN_USO), 'Email')
  for (const column of ['Logo', 'Logo2'] as const)
    if (!app[column]) app.setError(translate({ t: `${column} obbligatorio` }), column)
  // The percentages matter only to an app that takes a commission, so others may leave them out.
  if (app.Commissione) requireColumns(app, PERCENTUALI)
}

/** For each module, the columns that are switched off with it. */
const CON_IL_MODULO = {
  MdlTookan: ['TknAttivo', 'TookanAttivo'],
  MdlFidelity: ['FidelityAttiva'],
  MdlSms: ['TwlAttivo'],
  MdlStripeConnect: ['Commissione'],
  MdlWhatsapp: [],
} as const

export async function switchModulesOff(app: Appl, phase: SavePhase): Promise<void> {
  if (phase !== 'beforeSave' || app.deleted || !(app.inserted || app.updated)) return
  // Counts a module only if it is off and the app is new or the module's column is among the
  // changed ones. When `MdlSms` goes from true to false, `TwlAttivo` is cleared. A later save that
  // leaves `MdlSms` alone doesn't touch `TwlAttivo`.
  const isSwitchedOff = (name: keyof typeof CON_IL_MODULO): boolean =>
    !app[name] && (app.inserted || app.originalValues?.has(name) === true)
  for (const [name, switches] of Object.entries(CON_IL_MODULO))
    if (isSwitchedOff(name as keyof typeof CON_IL_MODULO)) for (const column of switches) app[column] = false
  // This module has no columns in the app, so the loop above does nothing for it. Its switches are
  // in the products.
  if (isSwitchedOff('MdlWhatsapp')) await removeWhatsappProducts(app)
}

async function removeWhatsappProducts({ app: session, Codice }: Appl): Promise<void> {
  const product = source(catalogue.Prodotto, 'P')
  const shop = source(shops.Negozio, 'N')
  // A product knows only its shop, so the join with the shop is what limits the change to this
  // app.
  const products = await loadSelected(
    session,
    Prodotto,
    select({
      select: columnsIn(product),
      from: [tableOf(product), join(shop, shop.Codice, product.IDNegozio)],
      where: [op('=', shop.IDApp, value(Codice)), op('=', product.Whatsapp, value(true))],
    }),
  )
  for (const item of products) Object.assign(item, { Whatsapp: false, Attivo: false })
  // The products are saved without being validated. An old one that isn't valid any more must not stop the others.
  if (!(await products.save({ revalidate: false }))) throw new Error('The products could not be switched off')
}

/** "vyk042" after "vyk041" */
export async function getNuovoCodice(session: Session): Promise<string> {
  const apps = await Appl.loadCollection(session, {})
  // A code of another form counts as 0, and so does a missing one. "vyk041" gives 41.
  const numbers = Array.from(apps, ({ Codice }) => Number(/^vyk(\d+)$/i.exec(Codice ?? '')?.[1] ?? 0))
  // Gaps aren't filled: after "vyk001" and "vyk007" comes "vyk008". The extra 0 makes "vyk001" the
  // first code when there are no apps.
  return `vyk${pad(Math.max(0, ...numbers) + 1, 3)}`
}

/** Offers a further language in the app. */
export async function addLanguage({ app: session, Codice: IDApp }: Appl, IDLingua: string): Promise<boolean> {
  const known = await AppLingua.loadCollection(session, { IDApp, IDLingua })
  // A language that was offered before keeps its row and is only made active again, so that the
  // app doesn't get it twice.
  if (known.length === 0) known.insert({ IDApp, IDLingua })
  for (const language of known) language.Attivo = true
  return known.save()
}

/** Makes the account of the app's first manager. He gets his password by mail. */
export function addGestore({ app: session, Codice: IDApp, Email, IDLinguaDefault }: Appl): Promise<Esito> {
  // The account takes over the app's address and default language, both of which `validateApp`
  // requires.
  const gestore = new GestoreApp(session, { IDApp, Email, IDLingua: IDLinguaDefault })
  return createProfile(gestore, { created: GESTORE_GENERATO, byHand: GESTORE_A_MANO })
}
