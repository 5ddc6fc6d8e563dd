// What only the cloud has of the channel.

import type { CloudSide } from '../end'
import { lastRowBefore } from '../phone/remoteLoad'
import { callLines } from './callLines'
import { CloudEnd } from './cloudEnd'
import { limitToRights, readRecords } from './allowedSaves'
import { acceptedJson, visibleJson, withoutSecrets } from './documentFilter'
import { keysOfParent } from './parentKeys'

/**
 * Binds the cloud's functions to the `CloudSide` interface, mostly by handing them through;
 * `limitToRights` alone joins several steps.
 */
export const cloudSide: CloudSide = {
  callLines,
  serve: (sync) => new CloudEnd(sync),
  acceptedJson,
  visibleJson: (session, json) => visibleJson(session, json),
  withoutSecrets,
  async limitToRights(document) {
    // Taken before the wait for the stored records, so these are the keys at the time of the call.
    const keys = keysOfParent(document)
    const stored = await readRecords([document])
    // The same keys serve as before and after, so the parent counts as unchanged.
    await limitToRights(document, stored, document.parent && { before: keys, after: keys })
  },
  pageEnd: (collection) => lastRowBefore(collection, 1),
}
