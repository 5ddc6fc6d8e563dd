// What the data classes do on the cloud: all parts that the files named `*.cloud.ts` export, alone or in lists. A phone gets
// nothing of a class that has none.

import type { CloudPart } from '../../runtime'
import { cloudFiles } from './cloudFiles'

export const cloudParts: readonly CloudPart[] = cloudFiles
  .flatMap((exported): unknown[] => Object.values(exported))
  .flat()
  .filter(isCloudPart)

function isCloudPart(exported: unknown): exported is CloudPart {
  return typeof exported === 'object' && exported !== null && 'className' in exported
}
