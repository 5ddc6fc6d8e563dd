// What phones may do with the app's data on the cloud. What isn't here is refused.

import type { AccessTable } from '../sync/access'

export const accessTable: AccessTable = new Map([
  // The catalogue is there for everybody; only the back office changes it.
  ['ZOVIR.Appl', { load: 'everybody' }],
  ['ZOVIR.Negozio', { load: 'everybody' }],
])
