// A small app that shows what the runtime does, each thing on a screen of its own. The browser tests use it, too.

import { registerDocuments } from '../../runtime'
import { copyToPhone, phoneDatabase } from '../../runtime/copies'
import type { Application } from '../../runtime'
import { Calls } from './data/calls'
import { CopiedShop, Kind } from './data/copies'
import { CounterSheets } from './data/counter'
import { CloudServices } from './data/services'
import { Shop } from './data/shops'
import { Person } from './data/signIn'
import { bottega } from './data/tables'
import { Sale, SaleLine } from './data/webApi'
import type { Identity } from './identity'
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
import { SampleSession } from './session'

const documents = [Calls, CloudServices, CopiedShop, CounterSheets, Kind, Person, Sale, SaleLine, Shop]
const screens = [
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
]

export function register(application: Application): void {
  const { classes } = application
  registerDocuments(application, documents)
  if (application.isOffline()) {
    class PhoneDatabase extends phoneDatabase() {
      override schema = bottega
    }
    classes.register(bottega.name, PhoneDatabase)
    application.databaseList = [bottega.name]
    copyToPhone(application, ({ key }: Identity) => key)
  }
  classes.register('Session', SampleSession)
  for (const screen of screens) classes.register(screen.designs.at(-1)!.name, screen)
}
