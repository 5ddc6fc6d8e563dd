// Operations on shops that visitors can call. Only the back office changes shops.

import { cloudPart } from '../../../runtime'
import { readCount, readKey } from '../../library/sent'
import { Appl } from '../tenants/appl'
import { getCollFasceOrarie } from './servedBands.cloud'
import { Negozio } from './negozio'
import { followShop, validateShop } from './negozioSaving.cloud'
import { openingsOf, statesOfShops } from './shopStates.cloud'
import { getNegoziSub } from './nearby.cloud'

export const negozio = cloudPart(Negozio, {
  load: 'everybody',
  onValidate: validateShop,
  onSave: followShop,
  call: {
    stato: {
      by: 'everybody',
      async run(session, sent) {
        const codice = readKey(sent)
        // The states come as a map by key, even for one shop. The lookup must use the same
        // `codice` that was asked for, and relies on the map having an entry for it.
        return (await statesOfShops(session, [codice])).get(codice)!
      },
    },
    sonoAperto: {
      by: 'everybody',
      run: async (session, doNegozio, doAppAttiva) => {
        // The arguments are whatever the caller sent, so their classes are checked before the
        // shop's methods are used and the app decides the opening.
        if (!(doNegozio instanceof Negozio) || !(doAppAttiva instanceof Appl))
          throw new Error('Only a shop of an app can be open')
        const codice = readKey(doNegozio.Codice)
        const stato = (await openingsOf(session, [codice], doAppAttiva)).get(codice)!
        // The names in the state are also the names of fields of the shop, such as Chiuso and
        // MsgApertura. They are set on the very object that was passed in, which is then returned;
        // nothing is saved here.
        for (const [name, value] of Object.entries(stato)) doNegozio.assignValue(name, value)
        return doNegozio
      },
    },
    getCollFasceOrarie: {
      by: 'everybody',
      // Some callers name a time zone before the last argument.
      run: (session, codNegozio, nGiorno, ...others) =>
        getCollFasceOrarie(session, readKey(codNegozio), readCount(nGiorno) ?? 0, others.at(-1) === true),
    },
    getNegoziSub: {
      by: 'everybody',
      run: getNegoziSub,
    },
  },
})
