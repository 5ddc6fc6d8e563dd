// An area that takes files which people drop on it or choose.

import { answers, does, given, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export interface DroppedFile {
  /** Counts the files of the zone. */
  id?: number
  name: string
  /** In bytes. */
  size: number
  type: string
  status: string
  accepted: boolean
  processing: boolean
  lastModifiedDate?: string
  /** Of pictures whose preview has been drawn. */
  width?: number
  height?: number
}

const one = told<{ file: DroppedFile }>()
const drag = told<object>()

export const fileWidgets = {
  DropZone: {
    tag: 'form',
    words: 'dropzone',
    takesFiles: true,
    properties: {
      parallelUploads: { own: 'number' },
      /** In megabytes. */
      maxFilesize: { own: 'number' },
      paramName: { own: 'text' },
      uploadMultiple: { own: 'flag' },
      addRemoveLinks: { own: 'flag' },
      /** A selector. */
      previewsContainer: { own: 'text' },
      clickable: { own: 'flag' },
      createImageThumbnails: { own: 'flag' },
      /** In megabytes. */
      maxThumbnailFilesize: { own: 'number' },
      thumbnailWidth: { own: 'number' },
      thumbnailHeight: { own: 'number' },
      maxFiles: { own: 'number' },
      /** Types and endings: "image/*, .pdf". */
      acceptedFiles: { own: 'text' },
      /** False lets the files wait for `processQueue`. */
      autoProcessQueue: { own: 'flag' },
      defaultMessage: { own: 'text' },
      invalidFileTypeText: { own: 'text' },
      fileTooBigText: { own: 'text' },
      responseErrorText: { own: 'text' },
      cancelUploadText: { own: 'text' },
      cancelUploadConfirmationText: { own: 'text' },
      removeFileText: { own: 'text' },
      maxFilesExceededText: { own: 'text' },
      /** Another service that gets the files, with these headers. Without it they arrive at `onUpload`. */
      serverUrl: { own: 'text' },
      headers: given<Readonly<Record<string, string>>>(),
    },
    events: {
      onDrop: drag,
      onDragStart: drag,
      onDragEnd: drag,
      onDragEnter: drag,
      onDragOver: drag,
      onDragLeave: drag,
      onAddFile: one,
      onFileClick: one,
      onRemoveFile: one,
      onProcessingFile: one,
      onUploadProgress: told<{ file: DroppedFile; progress: number; bytesSent: number }>(),
      /** The files themselves arrive at `onUpload`: a page could name any other here. */
      onSuccess: told<DroppedFile & { serverResponse?: unknown }>(),
      onCancel: told<{ info: DroppedFile }>(),
      onMaxFilesReached: told<object>(),
      onMaxFilesExceeded: one,
      onQueueCompleted: told<object>(),
      onError: told<{ fileInfo: DroppedFile; errorMessage: string }>(),
    },
    methods: {
      getFiles: answers<number[]>(),
      getAcceptedFiles: answers<number[]>(),
      getRejectedFiles: answers<number[]>(),
      getQueuedFiles: answers<number[]>(),
      getUploadingFiles: answers<number[]>(),
      removeFile: does<[id: number]>(),
      removeAllFiles: does<[alsoUploading?: boolean]>(),
      processQueue: does(),
      /** Shows a file that is stored already. */
      showFile: does<[name: string, size: number, address: string, options?: ShownFile]>(),
    },
  },
} as const satisfies WidgetRows

export interface ShownFile {
  type?: string
  crossOrigin?: string
}
