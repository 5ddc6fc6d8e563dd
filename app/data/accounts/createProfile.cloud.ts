// Makes the first profile of somebody who works for a shop or an app, with the address that is stored there.

import type { TranslatableText } from '../../../common/texts'
import type { Esito } from '../../library/esitoFx'
import { translatorOf } from '../../library/translation'
import type { Profile } from './profile'
import { Utente } from './utente'

const EMAIL_USATA = { t: "Esiste già un utente con questa email per quest'app" }

/** `byHand`: the message when somebody else has the user name. The profile then has to be made by hand. */
export async function createProfile(
  profilo: Profile,
  { created, byHand }: { readonly created: TranslatableText; readonly byHand: TranslatableText },
): Promise<Esito> {
  const { app: session, IDApp, Email } = profilo
  const translate = translatorOf(session)
  if ((await Utente.loadCollection(session, { IDApp, Email })).length > 0)
    return { EsitoBool: false, Testo: translate(EMAIL_USATA) }
  profilo.Username = (Email ?? '').split('@')[0]!
  profilo.inserted = true
  const EsitoBool = await profilo.save()
  return { EsitoBool, Testo: translate(EsitoBool ? created : byHand) }
}
