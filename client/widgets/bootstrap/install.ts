// The Bootstrap set.

import '../kit/shared'
import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import type { Client } from '../../widget'
import { installSet } from '../kit/set'
import { addSheet } from '../kit/sheet'
import css from './bootstrap.kit.scss?inline'
import { BSButton } from './button'

export function installBootstrap(client: Client): void {
  addSheet(css)
  installSet(client, 'bootstrap', bootstrapWidgets, { BSButton })
}
