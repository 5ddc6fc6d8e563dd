// What the app brings to the cloud besides its classes: who phones are, and what they may do.

import type { Application } from '../application'
import { accessTable } from './access'
import { secretColumns } from './DBVyk/secretColumns'
import { identify } from './identify'

export function protectData(application: Application): void {
  application.identify = identify
  application.accessTable = accessTable
  application.secretColumns = secretColumns
}
