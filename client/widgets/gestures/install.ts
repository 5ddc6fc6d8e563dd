/*
 * Registers the Interactable class with a client, under its row of gestureWidgets. The bare import
 * runs the shared module before the others.
 */
import '../kit/shared'
import { gestureWidgets } from '../../../common/widgets/gestures'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { Interactable } from './interactable'

export function installGestures(client: Client): void {
  registerRows(client, gestureWidgets, { Interactable })
}
