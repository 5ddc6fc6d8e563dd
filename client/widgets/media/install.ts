/*
 * Registers the media widgets with a client, and gives the class for `Video`.
 */
import '../kit/shared'
import { mediaWidgets } from '../../../common/widgets/media'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { Video } from './video'

export function installMedia(client: Client): void {
  registerRows(client, mediaWidgets, { Video })
}
