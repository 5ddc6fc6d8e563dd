// Makes the first profile of somebody who works for a shop or an app, with the address that is stored there.

import { translatorOf } from '../../../runtime'
import type { TranslatableText } from '../../../common/texts'
import { refusal } from '../../library/esitoFx'
import type { Esito } from '../../library/esitoFx'
import type { Profile } from './profile'
import { Utente } from './utente'

const EMAIL_USATA = { t: "Esiste già un utente con questa email per quest'app" }

/** `byHand`: the message when somebody else has the user name. The profile then has to be made by hand. */
export async function createProfile(
  profile: Profile,
  { created, byHand }: { readonly created: TranslatableText; readonly byHand: TranslatableText },
): Promise<Esito> {
  const { app: session, IDApp, Email } = profile
  const translate = translatorOf(session)
  if ((await Utente.loadCollection(session, { IDApp, Email })).length > 0)
    return refusal(translate(EMAIL_USATA))
  profile.Username = (Email ?? '').split('@')[0]!
  profile.inserted = true
  const EsitoBool = await profile.save()
  return { EsitoBool, Testo: translate(EsitoBool ? created : byHand) }
}
