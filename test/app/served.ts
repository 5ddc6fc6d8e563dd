// The sample app is another one for the same town.

import { served as town } from '../../app/served'
import { ALL_ICONS } from '../../tools/servedApp'
import type { ServedApp } from '../../tools/servedApp'

export const served: Partial<ServedApp> = { ...town, kept: ALL_ICONS }
