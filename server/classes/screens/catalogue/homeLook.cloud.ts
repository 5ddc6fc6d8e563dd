// Makes the first look of a town's page from what a guest's phone would load for the home screen.

import type { FirstLooks } from '../../../../common/hostProtocol'
import type { Application, Session } from '../../../runtime'
import { inOwnSession } from '../../../session/serverSessions'
import { resMap } from '../../resMap'
import { identify } from '../../session/identity.cloud'
import { pictureOf } from '../shared/pictures'
import { homeLook } from './homeLook'
import type { HomeLook } from './homeLook'
import { loadBanner, loadCategorie, loadVetrina } from './homeRows'

/** So many shops and categories fill several screens. The rest comes with the app. */
const MOST = 40

/** Nothing for a town whose first screen is another one. */
export function firstLook(application: Application, launcher: string): Promise<FirstLooks | undefined> {
  return inOwnSession(application, async (session) => {
    await identify(session, { launcher })
    const { appAttiva } = session
    if (!appAttiva || appAttiva.MonoNegozio) return undefined
    // As on phones: see session/start.ts.
    appAttiva.MdlAgenzia = false
    const home = await loadHome(session)
    return { ios: homeLook(home, 'ios'), md: homeLook(home, 'md') }
  })
}

async function loadHome(session: Session): Promise<HomeLook> {
  const [categorie, negozi, banners] = await Promise.all([
    loadCategorie(session, session.utente?.IDLinguaApp ?? ''),
    loadVetrina(session),
    loadBanner(session),
  ])
  const [first] = banners ?? []
  return {
    logo: pictureOf(session, 'Appl', session.appAttiva?.Logo),
    categorie: [...categorie].slice(0, MOST).map(({ Titolo, Filename }) => ({
      titolo: Titolo ?? '',
      icona: resMap.get(Filename ?? '') ?? '',
    })),
    negozi: [...negozi].slice(0, MOST).map(({ NomeBreve, Nome, Immagine1 }) => ({
      nome: NomeBreve ?? Nome ?? '',
      immagine: pictureOf(session, 'Negozio', Immagine1),
    })),
    banner: first && {
      nome: first.Titolo ?? '',
      descrizione: first.Descrizione ?? '',
      immagine: pictureOf(session, 'Banner', first.Immagine),
    },
  }
}
