// What only the cloud has of the channel.

import type { CloudSide } from '../end'
import { lastRowBefore } from '../phone/remoteLoad'
import { callLines } from './callLines'
import { CloudEnd } from './cloudEnd'
import { mustAllowSave } from './allowedSaves'
import { keysOfParent } from './documentAccess'
import { acceptedJson, visibleJson, withoutSecrets } from './documentFilter'

export const cloudSide: CloudSide = {
  callLines,
  serve: (sync) => new CloudEnd(sync),
  acceptedJson,
  visibleJson: (session, json) => visibleJson(session, json),
  withoutSecrets,
  mustAllowSave: (session, document) =>
    mustAllowSave(session, document, keysOfParent(document), document.parent !== undefined),
  pageEnd: (collection) => lastRowBefore(collection, 1),
}
