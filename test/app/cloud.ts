// The sample app on the cloud: its databases, and what phones and programs may do.

import { registerCloudParts } from '../../runtime'
import type { Application } from '../../runtime'
import { keepCopies, registerDatabase } from '../../runtime/cloud'
import { register as registerApp } from './app'
import { calls } from './data/calls.cloud'
import { copiedShops, kinds } from './data/copies.cloud'
import { counterSheets } from './data/counter.cloud'
import { diary } from './data/diary'
import { addFirstShops } from './data/firstShops.cloud'
import { services } from './data/services.cloud'
import { shops } from './data/shops.cloud'
import { admitProgram, identify, people } from './data/signIn.cloud'
import { magazzino } from './data/stock'
import { bottega, person } from './data/tables'
import { saleLines, sales } from './data/webApi.cloud'

export function register(application: Application): void {
  registerApp(application)
  registerDatabase(application, 'Postgres', bottega)
  registerDatabase(application, 'Postgres', diary)
  registerDatabase(application, 'Postgres', magazzino, (database) =>
    database.setRemoteConnector('magazzino/scorte'),
  )
  application.identify = identify
  application.admitProgram = admitProgram
  application.userOf = ({ user }) => user
  application.secretColumns = new Map([[person.name, new Set(['password'])]])
  application.housekeeping = addFirstShops
  registerCloudParts(application, [
    calls,
    copiedShops,
    counterSheets,
    kinds,
    people,
    saleLines,
    sales,
    services,
    shops,
  ])
  keepCopies(application, application.userOf)
}
