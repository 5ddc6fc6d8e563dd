// Checks a shop and its texts before they are stored, and changes what depends on them.

import { sameKey } from '../../../common/ids'
import { cloudPart, translatorOf } from '../../../runtime'
import type { SavePhase, ValidationReason } from '../../../runtime'
import { Esercente } from '../accounts/esercente'
import { EMAIL_IN_USO, normalized } from '../accounts/profile'
import { Utente } from '../accounts/utente'
import { deleteFiles, deleteTexts } from '../base/leftovers.cloud'
import { Appl } from '../tenants/appl'
import { errorsOfShop, errorsOfTexts } from './shopChecks'
import { Negozio } from './negozio'
import { NegozioLingua } from './negozioLingua'

const PICTURES = ['Immagine1', 'Immagine2', 'Immagine3']
const EMAIL_DELL_APP = { t: "Impossibile utilizzare la mail generale dell'app come email del negozio" }

/**
 * Problems are recorded as errors on their columns, not thrown, so one attempt can report several.
 * A deleted shop, or a validation for another reason than saving, passes unchecked.
 */
export async function validateShop(negozio: Negozio, reason: ValidationReason): Promise<void> {
  if (reason !== 'save' || negozio.deleted) return
  const { app: session, IDApp } = negozio
  const translate = translatorOf(session)
  // This must come first: the checks and both lookups below compare the normalized address, and it
  // is also the one that stays on the shop.
  negozio.Email = normalized(negozio.Email)
  for (const [column, text] of errorsOfShop(negozio, translate)) negozio.setError(text, column)
  const { Email } = negozio
  if (!Email) return
  if (await isOfOtherMerchant(negozio, Email)) negozio.setError(translate(EMAIL_IN_USO), 'Email')
  const app = await Appl.loadByKey(session, { Codice: IDApp })
  if (app?.Email === Email) negozio.setError(translate(EMAIL_DELL_APP), 'Email')
}

/**
 * Looks for users of the same app with this address and follows each to its merchant. Users
 * without a merchant are passed over, and the merchant of this very shop may share its address.
 * The first merchant of another shop settles it.
 */
async function isOfOtherMerchant({ app: session, IDApp, Codice }: Negozio, Email: string): Promise<boolean> {
  for (const { IDCodice } of await Utente.loadCollection(session, { IDApp, Email })) {
    const merchant = IDCodice ? await Esercente.loadByKey(session, { Codice: IDCodice }) : null
    if (merchant && !sameKey(merchant.IDNegozio, Codice)) return true
  }
  return false
}

export async function followShop(negozio: Negozio, phase: SavePhase): Promise<void> {
  await deleteTexts(negozio, phase, negozio.collDelTesto)
  await deleteFiles(negozio, phase, 'Negozio', PICTURES, () => negozio.IDApp)
}

/** An active shop must have complete texts. */
export const negozioLingua = cloudPart(NegozioLingua, {
  load: 'everybody',
  async onValidate(testo, reason) {
    // The cheap conditions stand first, so the shop is looked up only for a text that is really
    // being saved. Texts of an inactive shop, or of one that isn't found, may stay incomplete.
    if (reason !== 'save' || testo.isDeleted() || !(await shopOf(testo))?.Attivo) return
    for (const [column, text] of errorsOfTexts(testo, translatorOf(testo.app))) testo.setError(text, column)
  },
  // A text doesn't have the app's key itself. Passing a function means the shop is looked up only
  // if `deleteFiles` asks for it.
  onSave: (testo, phase) =>
    deleteFiles(testo, phase, 'Negozio', ['LinkPdf'], async () => (await shopOf(testo))?.IDApp),
})

/**
 * A parent in memory is preferred to the stored record, so a change of Attivo that isn't stored
 * yet already counts. Without such a parent the shop is loaded by its key, and may be null.
 */
async function shopOf({ app: session, parent, IDNegozio }: NegozioLingua): Promise<Negozio | null> {
  return parent instanceof Negozio ? parent : Negozio.loadByKey(session, { Codice: IDNegozio })
}
