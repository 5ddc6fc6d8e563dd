// The camera plugin. It also opens the pictures that the native shell has saved.

import { asRecord, isRecord } from '../../common/values'
import type { LocationType } from '../fs/location'
import { DevicePlugin } from './plugin'

export class Camera extends DevicePlugin {
  /** The shell has saved a picture among the app's files; the app's `onUpload` gets it as a file. */
  onPreUpload(content: unknown): unknown {
    const { session } = this.device
    const { err, file } = asRecord(content)
    const saved: unknown = Array.isArray(file) ? file[0] : undefined
    // The file is on the device. On the cloud the same path would name one of the server's own files.
    if (err || !isRecord(saved) || !session.application.isOffline()) return undefined
    const { path, type, publicUrl } = saved as { path: string; type?: LocationType; publicUrl?: string }
    return this.onUpload?.(session.fs.file(path, type, publicUrl))
  }
}
