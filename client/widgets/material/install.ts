// The Material set.

import '../kit/shared'
import { materialWidgets } from '../../../common/widgets/material'
import type { Client } from '../../widget'
import { installSet } from '../kit/set'
import { addSheet } from '../kit/sheet'
import css from './material.kit.scss?inline'

export function installMaterial(client: Client): void {
  addSheet(css)
  installSet(client, { name: 'material' }, materialWidgets, {})
}
