// The parts of the app that only the cloud has: it recognises phones, checks their rights, and runs the operations.

import { plainText } from '../common/texts'
import { isRecord } from '../common/values'
import { hasGuestCart } from './data/orders/cart/carrello.cloud'
import { addTranslations, inBackground, registerCloudParts } from '../runtime'
import type { Application } from '../runtime'
import { register as registerApp } from './app'
import { registerDBVyk } from './tables/dbVyk'
import { secretColumns } from './tables/secretColumns'
import { firstLook } from './screens/catalogue/homeLook.cloud'
import { confirmIdentity, identify } from './session/identity.cloud'
import { mayHear } from './session/orderNews.cloud'
import { relayUsage } from './session/usage.cloud'
import { admitProgram } from './session/programs.cloud'
import { keepClean } from './data/base/oldRows.cloud'
import { cloudParts } from './data/cloudParts'
import { checkLauncher } from './data/tenants/launcher.cloud'
import { mailTranslations } from './data/orders/notices/mailTranslations'
import { tellTester } from './mail/ticketNews.cloud'
import { accountMailTranslations } from './data/accounts/accountMailTranslations'
import { english } from './texts/english'
import { lostOrders } from './data/orders/checkout/orderFate'
import { keepSweeping } from './data/orders/checkout/sweep.cloud'

/** The app on the cloud. */
export function register(application: Application): void {
  registerApp(application)
  registerDBVyk(application)
  application.identify = identify
  application.confirmIdentity = confirmIdentity
  application.userOf = ({ user }) => user
  application.knowsGuest = hasGuestCart
  application.admitProgram = admitProgram
  application.mayHear = mayHear
  application.relayUsage = relayUsage
  application.tellTester = tellTester
  application.secretColumns = secretColumns
  application.refusalOf = (answer) =>
    isRecord(answer) && answer.EsitoBool === false
      ? plainText(answer.Testo ?? '').replaceAll('<br>', ' ')
      : undefined
  application.lostWork = lostOrders
  registerCloudParts(application, cloudParts)
  for (const texts of [{ en: english }, mailTranslations, accountMailTranslations])
    addTranslations(application, texts)
  application.housekeeping = async (session) => {
    inBackground(session, () => checkLauncher(session))
    await Promise.all([keepSweeping(session), keepClean(session)])
  }
  application.firstLook = (launcher) => firstLook(application, launcher)
}
