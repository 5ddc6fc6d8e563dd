// A small app that shows and tests what the runtime does: all kinds of fields, a list, popups, and a screen that needs
// scripts. The browser tests use it.

import { registerDocuments } from '../../runtime'
import { copyToPhone, phoneDatabase } from '../../runtime/copies'
import type { Application } from '../../runtime'
import { registerDataClasses } from '../../app/data/register'
import { describeApplication } from '../../app/describeApplication'
import { registerDBVyk } from '../../app/tables/dbVyk'
import { Banco } from './banco'
import { Bottega } from './bottega'
import { Comanda } from '../support/comanda'
import { Basket } from './screens/basket'
import { Counter } from './screens/counter'
import { Fields } from './screens/fields'
import { ItemDialog } from './screens/itemDialog'
import { People } from './screens/people'
import { Pocket } from './screens/pocket'
import { Rewards } from './screens/rewards'
import { Scripts } from './screens/scripts'
import { Services } from './screens/services'
import { Shell } from './screens/shell'
import { Shops } from './screens/shops'
import { Telephone } from './screens/telephone'
import { Welcome } from './screens/welcome'
import { Servizi } from './servizi'
import { SampleSession } from './session'
import { Genere, Insegna } from './tascabili'
import { Telefono } from './telefono'

export function register(application: Application): void {
  const { classes } = application
  describeApplication(application)
  registerDataClasses(application)
  registerDocuments(application, [Banco, Bottega, Comanda, Genere, Insegna, Servizi, Telefono])
  if (application.isOffline()) {
    registerDBVyk(application, phoneDatabase())
    copyToPhone(application)
  }
  classes.register('Session', SampleSession)
  for (const screen of [
    Shell,
    Welcome,
    Fields,
    Basket,
    Shops,
    People,
    Pocket,
    Rewards,
    ItemDialog,
    Scripts,
    Services,
    Counter,
    Telephone,
  ])
    classes.register(screen.designs.at(-1)?.name ?? '', screen)
}
