// What the library's popups and the app's screens need to know about the running app. Keys and passwords aren't among it:
// they are settings of the cloud.

import { plainText } from '../../../common/texts'
import { defineSchema, documentClass } from '../../runtime'
import type { Session } from '../../runtime'

export class Parametri extends documentClass(
  defineSchema({
    name: 'NorbexLibrary.Parametri',
    memory: {
      /** Title of popups: the app's name, later the tenant's. */
      Nome: { type: 'vc' },
      /** Of the maps, as it stands in their address: "key=…". */
      KeyGoogle: { type: 'vc' },
      Version: { type: 'vc' },
      /** The cloud uses the test accounts of outside services. */
      Test: { type: 'b' },
      /** Mails go to test addresses. */
      TestEmail: { type: 'b' },
      EmailDiTest: { type: 'vc' },
      stripePublicAPIKey: { type: 'vc' },
      /** Folder of the trace files that the viewer reads. */
      pathJsonLog: { type: 'vc' },
      /** Taps towards the hidden options. */
      CounterDevOpt: { type: 'i' },
    },
  }),
) {}

/** Begins anew, whatever the session had before. */
export function setNorbexParameters(session: Session, nomeApp: string, version: string): void {
  session.norbexParameters = new Parametri(session, {
    Nome: nomeApp,
    KeyGoogle: plainText(session.theme.gmapKey ?? 'key='),
    Version: version,
    Test: false,
    TestEmail: false,
    EmailDiTest: '',
    stripePublicAPIKey: '',
    pathJsonLog: '',
    CounterDevOpt: 0,
  })
}
