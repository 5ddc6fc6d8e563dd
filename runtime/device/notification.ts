// The notification plugin with what the session does itself.

import { bufferToBase64 } from '../../common/buffers'
import type { ClientEvent } from '../../common/protocol'
import { asRecord } from '../../common/values'
import { DevicePlugin } from './plugin'

export const QUESTIONS: ReadonlySet<string> = new Set(['alert', 'confirm', 'prompt'])

/** The keys by which a browser recognises who may write to it. */
export interface VapidKeys {
  /** Contact of the sender, a "mailto:" address. */
  mailTo: string
  publicKey: string
  privateKey: string
}

const KEY_PAIR = { name: 'ECDH', namedCurve: 'P-256' }
const NOBODY = 'mailto:nobody@example.org'

export class Notification extends DevicePlugin {
  override handleEvent(event: ClientEvent): unknown {
    const result = super.handleEvent(event)
    const { session } = this.device
    const { cbId } = asRecord(event.content)
    // The user has answered in one renderer; others of the session may still show the question. A phone has no others.
    if (QUESTIONS.has(event.id.replace(/CB$/, '')) && cbId && !session.application.isOffline())
      session.sendCommands([{ id: 'closePopup', cnt: cbId }])
    return result
  }

  /** Makes keys for a new sender. `mailTo`: his contact; without it the contact that is set for all. */
  async generateKeys(mailTo?: string): Promise<VapidKeys> {
    const { subtle } = crypto
    const pair = await subtle.generateKey(KEY_PAIR, true, ['deriveKey', 'deriveBits'])
    const point = await subtle.exportKey('raw', pair.publicKey)
    const { d: privateKey = '' } = await subtle.exportKey('jwk', pair.privateKey)
    const publicKey = bufferToBase64(point).replaceAll('/', '_').replaceAll('+', '-').replaceAll('=', '')
    return {
      mailTo: mailTo || this.device.session.getParameter('pushContact') || NOBODY,
      publicKey,
      privateKey,
    }
  }
}
