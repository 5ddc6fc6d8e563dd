// What popups and screens need to know about the running app. It contains no keys or passwords: those are settings of
// the cloud.

import { plainText } from '../../common/texts'
import { defineSchema, documentClass } from '../../runtime'
import type { Session } from '../../runtime'

export class Parametri extends documentClass(
  defineSchema({
    name: 'NorbexLibrary.Parametri',
    memory: {
      /** The title of popups: first the app's name, and later the tenant's. */
      Nome: { type: 'vc' },
      /** The key of the maps in the form that their address needs: "key=…". */
      KeyGoogle: { type: 'vc' },
      Version: { type: 'vc' },
      /** True when the cloud uses the test accounts of outside services. */
      Test: { type: 'b' },
      /** True when mails go to test addresses. */
      TestEmail: { type: 'b' },
      EmailDiTest: { type: 'vc' },
      stripePublicAPIKey: { type: 'vc' },
      /** Folder of the trace files that the viewer reads. */
      pathJsonLog: { type: 'vc' },
      /** How often the user has tapped to open the hidden options. */
      CounterDevOpt: { type: 'i' },
    },
  }),
) {}

/** Starts with fresh values, whatever the session had before. */
export function setNorbexParameters(session: Session, nomeApp: string, version: string): void {
  const isTest = session.getParameter('testAccounts') === 'true'
  session.norbexParameters = new Parametri(session, {
    Nome: nomeApp,
    KeyGoogle: plainText(session.theme.gmapKey ?? 'key='),
    // Orders note the version. So people see which of them are for trying out.
    Version: isTest ? `${version} - test` : version,
    Test: isTest,
    TestEmail: false,
    EmailDiTest: '',
    stripePublicAPIKey: '',
    pathJsonLog: '',
    CounterDevOpt: 0,
  })
}
