/*
 * Defines the DropZone widget as a thin layer over Zone, which is imported only when load runs.
 * The function that load returns gives each Zone its node, its settings and two helpers bound to
 * the element's client: one sends files under the element's id, the other cleans markup. Later
 * property changes go to the zone's change method, and the commands pass on to the zone, where
 * files are known by number.
 */
import { fileWidgets } from '../../../common/widgets/files'
import type { PropertiesOf } from '../../../common/widgetTable'
import { safeHtml } from '../../widget'
import { uploadFiles } from '../base/upload'
import { asGiven, wrappedWidget } from '../kit/wrappedWidget'
import type { Zone } from './zoneLibrary'

type Row = typeof fileWidgets.DropZone
export type ZoneSettings = PropertiesOf<Row>

export const DropZone = wrappedWidget<Row, Zone, ZoneSettings>(fileWidgets.DropZone, {
  async load() {
    const { Zone } = await import('./zoneLibrary')
    return (node, settings, element) =>
      new Zone(
        node,
        settings,
        element,
        (files) => uploadFiles(element.client, { msgType: 'dropzone', objId: element.id }, files),
        (markup) => safeHtml(element.client, markup),
      )
  },
  destroy: (zone) => zone.destroy(),
  live: (zone, changes) => zone.change(changes),
  settings: asGiven(fileWidgets.DropZone),
  methods: {
    getFiles: (zone) => zone.idsOf('files'),
    getAcceptedFiles: (zone) => zone.idsOf('accepted'),
    getRejectedFiles: (zone) => zone.idsOf('rejected'),
    getQueuedFiles: (zone) => zone.idsOf('queued'),
    getUploadingFiles: (zone) => zone.idsOf('uploading'),
    removeFile: (zone, id) => zone.remove(id),
    // Anything but true, such as a missing argument, leaves the files that are being sent.
    removeAllFiles: (zone, alsoUploading) => zone.removeAll(alsoUploading === true),
    processQueue: (zone) => zone.upload(),
    showFile: (zone, name, size, address, options) => zone.show(name, size, address, options),
  },
})
