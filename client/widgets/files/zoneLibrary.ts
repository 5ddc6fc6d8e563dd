// The library for dropped files. It is loaded when the first zone is seen. It draws the files; our own code sends them.

import { Dropzone } from 'dropzone'
import type { DropzoneEventName, DropzoneFile, DropzoneOptions } from 'dropzone'
import type { DroppedFile, ShownFile } from '../../../common/widgets/files'
import { addSheet } from '../../browser/sheet'
import type { Wrapped } from '../kit/wrappedWidget'
import type { ZoneSettings } from './dropZone'
import css from './zone.scss?inline'
import { ownWords } from '../kit/ownWords'

// This runs once, when the module is first loaded, however many zones follow.
addSheet(css)

/** Milliseconds between two reports of a zone's progress. */
const PAUSE = 500

/** They follow the language of the page, which may change. */
const textsNow = () => ({
  dictDefaultMessage: ownWords(
    'Trascina qui i file, o tocca per sceglierli',
    'Drop files here, or tap to choose them',
  ),
  dictFileTooBig: ownWords(
    'Il file è troppo grande: al massimo {{maxFilesize}} MB.',
    'The file is too large: {{maxFilesize}} MB at most.',
  ),
  dictInvalidFileType: ownWords(
    'File di questo tipo non si possono caricare.',
    'Files of this kind can’t be uploaded.',
  ),
  dictResponseError: ownWords('Il file non è arrivato.', 'The file didn’t arrive.'),
  dictCancelUpload: ownWords('Annulla', 'Cancel'),
  dictUploadCanceled: ownWords('Caricamento annullato.', 'Upload cancelled.'),
  dictCancelUploadConfirmation: ownWords('Annullare il caricamento?', 'Cancel the upload?'),
  dictRemoveFile: ownWords('Togli', 'Remove'),
  dictThumbnailError: ownWords('Questa immagine non si può leggere.', 'This picture can’t be read.'),
  dictMaxFilesExceeded: ownWords('Non si possono caricare altri file.', 'No more files can be uploaded.'),
})

/** The library's names for the properties that it calls otherwise. */
const NAMES: Readonly<Partial<Record<keyof ZoneSettings, keyof DropzoneOptions>>> = {
  defaultMessage: 'dictDefaultMessage',
  invalidFileTypeText: 'dictInvalidFileType',
  fileTooBigText: 'dictFileTooBig',
  responseErrorText: 'dictResponseError',
  cancelUploadText: 'dictCancelUpload',
  cancelUploadConfirmationText: 'dictCancelUploadConfirmation',
  removeFileText: 'dictRemoveFile',
  maxFilesExceededText: 'dictMaxFilesExceeded',
  serverUrl: 'url',
}

/** Stands for the app's own server, to which our own code sends the files. */
const OWN = '/'

/** Texts that the library takes as markup. */
const MARKUP: ReadonlySet<string> = new Set(['cancelUploadText', 'defaultMessage', 'removeFileText'])

/** The library takes all files without them. */
const LIMITS = ['acceptedFiles', 'maxFiles', 'maxFilesize'] as const

/** What is told of a file, by the library's names. */
const FILE_EVENTS = [
  ['processing', 'onProcessingFile', 'file'],
  ['canceled', 'onCancel', 'info'],
  ['maxfilesexceeded', 'onMaxFilesExceeded', 'file'],
] as const
/**
 * These concern no single file, so they are told with empty content.
 */
const ZONE_EVENTS = [
  ['maxfilesreached', 'onMaxFilesReached'],
  ['queuecomplete', 'onQueueCompleted'],
] as const
const DRAG_EVENTS = [
  ['drop', 'onDrop'],
  ['dragstart', 'onDragStart'],
  ['dragend', 'onDragEnd'],
  ['dragenter', 'onDragEnter'],
  ['dragover', 'onDragOver'],
  ['dragleave', 'onDragLeave'],
] as const

type List = 'files' | 'accepted' | 'rejected' | 'queued' | 'uploading'

/**
 * Holds one Dropzone and stands between it and the element. The constructor builds the library's
 * object and takes over its sending, change alters its options in place, and listen turns its
 * events into those of the app. Outside this class a file is only a number, which ids links to the
 * library's object.
 */
export class Zone {
  private readonly zone: Dropzone
  /**
   * Taken once for each zone. sendOwn compares with these to see whether the app has given its own
   * text for failures.
   */
  private readonly texts = textsNow()
  /**
   * Filled on 'addedfile' and emptied on 'removedfile', whether or not the app asks for these
   * events.
   */
  private readonly ids = new Map<DropzoneFile, number>()
  /**
   * It only grows, so a number isn't used again: when file 1 is removed, the next one is still 2.
   */
  private count = 0
  /**
   * Shared by all files of the zone, so several files together don't report more often than one.
   */
  private lastProgress = 0

  constructor(
    node: HTMLElement,
    settings: ZoneSettings,
    private readonly element: Wrapped,
    private readonly send: (files: readonly File[]) => Promise<string>,
    private readonly safe: (markup: unknown) => string,
  ) {
    // The area is a child of the node, so that a tap on it can be told from a click on the element
    // itself.
    const place = document.createElement('div')
    place.className = 'dropzone dropzone__area'
    node.replaceChildren(place)
    // Without taps at first it could never have any.
    this.zone = new Dropzone(place, { ...this.texts, url: OWN, ...this.optionsOf(settings), clickable: true })
    // The library's method is bound before it is replaced, or the replacement would call itself.
    // The address is read at each sending, because change may set another: without serverUrl it is
    // '/' and sendOwn takes the files, with '/altrove' the library does.
    const upload = this.zone.uploadFiles.bind(this.zone)
    this.zone.uploadFiles = (files) => (this.zone.options.url === OWN ? this.sendOwn(files) : upload(files))
    // This needs the hidden input, which the library makes in its constructor.
    this.allowTaps(settings.clickable)
    // So the application side opens the choice of files. A tap of the user goes to the area inside.
    element.domObj.addEventListener('click', ({ target }) => {
      // The library opens the choice itself for a tap inside the area. Without this test the same
      // tap would bubble up and ask for it twice.
      if (target === element.domObj) this.zone.hiddenFileInput?.click()
    })
    this.listen()
  }

  /** Only these can change while the zone stands. Others need a new one, which would forget its files. */
  change(changes: ZoneSettings): true {
    const { acceptedFiles, clickable, defaultMessage } = changes
    const { hiddenFileInput: input, options } = this.zone
    // optionsOf leaves out null and empty values, so a property that is set to null keeps its last
    // value here. For the limits that would be wrong, so the next step sets them to null: after {
    // maxFiles: null } the zone takes any number.
    Object.assign(options, this.optionsOf(changes))
    for (const name of LIMITS) if (changes[name] === null) Object.assign(options, { [name]: null })
    // The library reads acceptedFiles for this input only when it makes it, so one that already
    // stands must be told. Undefined means that the property hasn't changed.
    if (input && acceptedFiles !== undefined) input.accept = acceptedFiles ?? ''
    this.allowTaps(clickable)
    const message = this.zone.element.querySelector('.dz-message button')
    // The message was drawn when the zone was made, and a new option alone doesn't redraw it.
    if (message && defaultMessage) message.innerHTML = this.safe(defaultMessage)
    return true
  }

  /**
   * Undefined means that nothing was said, and leaves taps as they are; null counts as allowed. A
   * disabled input doesn't open when it is clicked by code either, so the app's own click is
   * stopped too. Files can still be dropped, since they don't pass through the input.
   */
  private allowTaps(areAllowed: boolean | null | undefined): void {
    const { element, hiddenFileInput } = this.zone
    if (areAllowed === undefined || !hiddenFileInput) return
    hiddenFileInput.disabled = areAllowed === false
    element.classList.toggle('dz-clickable', areAllowed !== false)
  }

  idsOf(list: List): number[] {
    const { zone } = this
    // Functions, so that only the list that is asked for is gathered.
    const files = {
      files: () => zone.files,
      accepted: () => zone.getAcceptedFiles(),
      rejected: () => zone.getRejectedFiles(),
      queued: () => zone.getQueuedFiles(),
      uploading: () => zone.getUploadingFiles(),
    }[list]()
    // A file without a number is left out instead of giving undefined.
    return files.flatMap((file) => this.ids.get(file) ?? [])
  }

  remove(id: number): void {
    // A number that is unknown, or whose file has gone, does nothing.
    const file = this.zone.files.find((one) => this.ids.get(one) === id)
    if (file) this.zone.removeFile(file)
  }

  removeAll(alsoUploading: boolean): void {
    this.zone.removeAllFiles(alsoUploading)
  }

  upload(): void {
    this.zone.processQueue()
  }

  /**
   * Shows a file that is on the server already. The library announces it as 'addedfile', so it
   * gets a number and is told as onAddFile like a chosen one.
   */
  show(name: string, size: number, address: string, { type = '', crossOrigin = '' }: ShownFile = {}): void {
    // A plain object with the fields that describe reads. lastModified can't be missing, since
    // toISOString throws for an invalid date. As an accepted file it counts towards maxFiles: with
    // a limit of 2 and one file shown, one more can be added.
    const file = { name, size, type, lastModified: Date.now(), accepted: true, status: Dropzone.SUCCESS }
    // The library's displayExistingFile only draws the file. Without this step idsOf and remove
    // wouldn't find it.
    this.zone.files.push(file as DropzoneFile)
    this.zone.displayExistingFile(file as DropzoneFile, address, null, crossOrigin, true)
  }

  /** The files leave with the zone: nobody has removed them. */
  destroy(): void {
    // The library removes its files when it is destroyed. With the listeners still there, each
    // would be told as onRemoveFile.
    this.zone.off()
    this.zone.destroy()
  }

  // --- What it tells ---

  private listen(): void {
    const { element, zone } = this
    const tell = (event: string, content: object): void => {
      // Events that the app hasn't asked for cost no message.
      if (element.asked.has(event)) element.sendEvent(event, content)
    }
    // The casts let each listener name its own parameters. The compiler doesn't check them against
    // the event.
    const on = (name: DropzoneEventName, hear: (...given: never[]) => void): void => {
      zone.on(name as string, hear as (...given: unknown[]) => void)
    }
    on('addedfile', (file: DropzoneFile) => {
      // The number comes first, since describe reads it. The library's own listener was added
      // earlier, in its constructor, so the preview is already there for the click below.
      this.ids.set(file, ++this.count)
      tell('onAddFile', { file: this.describe(file) })
      file.previewElement?.addEventListener('click', () => tell('onFileClick', { file: this.describe(file) }))
    })
    on('removedfile', (file: DropzoneFile) => {
      // Told before the number is forgotten, or the file would be described without an id.
      tell('onRemoveFile', { file: this.describe(file) })
      this.ids.delete(file)
    })
    // The file's fields stand at the top level here, not under a field of their own. The answer is
    // passed on only if it came from an address that the app gave.
    on('success', (file: DropzoneFile, answer: unknown) =>
      tell('onSuccess', {
        ...this.describe(file),
        ...(zone.options.url !== OWN && { serverResponse: answer }),
      }),
    )
    on('error', (file: DropzoneFile, errorMessage: string | Error) =>
      tell('onError', { fileInfo: this.describe(file), errorMessage: String(errorMessage) }),
    )
    on('uploadprogress', (file: DropzoneFile, progress: number, bytesSent: number) => {
      // With reports at 0, 200 and 520 milliseconds, the first and the third are told. The end is
      // told in any case, even right after the start.
      if (progress < 100 && Date.now() - this.lastProgress < PAUSE) return
      this.lastProgress = Date.now()
      tell('onUploadProgress', { file: this.describe(file), progress, bytesSent })
    })
    for (const [name, event, field] of FILE_EVENTS)
      on(name, (file: DropzoneFile) => tell(event, { [field]: this.describe(file) }))
    for (const [name, event] of ZONE_EVENTS) on(name, () => tell(event, {}))
    for (const [name, event] of DRAG_EVENTS)
      on(name, (dragged: DragEvent) => tell(event, { event: element.saveEvent(dragged) }))
  }

  /** Properties that are empty keep the usual. */
  private optionsOf(settings: ZoneSettings): DropzoneOptions {
    // Only null and the empty string are dropped; false and 0 are values. So { maxFiles: 0,
    // serverUrl: '' } sets the limit and leaves the address alone.
    const given = Object.entries(settings).filter(([, value]) => value !== null && value !== '')
    // MARKUP is asked with the app's name, not the library's: defaultMessage is cleaned and then
    // stored as dictDefaultMessage, while maxFiles keeps both name and value.
    return Object.fromEntries(
      given.map(([name, value]) => [
        NAMES[name as keyof ZoneSettings] ?? name,
        MARKUP.has(name) ? this.safe(value) : value,
      ]),
    )
  }

  private describe(file: DropzoneFile): DroppedFile {
    const { accepted, height, lastModified, name, processing, size, status, type, width } = file
    // The library sets accepted and processing only in the course of its work, so undefined
    // becomes false. Width and height are there only for pictures whose size is known.
    return {
      id: this.ids.get(file)!,
      name,
      size,
      type,
      status,
      accepted: accepted === true,
      processing: processing === true,
      lastModifiedDate: new Date(lastModified).toISOString(),
      ...(width && { width }),
      ...(height && { height }),
    }
  }

  /**
   * Takes the place of the library's sending and must report as it does: progress first, then
   * success or failure for each file. Otherwise the files would count as uploading for ever and
   * hold up the queue.
   */
  private sendOwn(files: DropzoneFile[]): void {
    const { zone } = this
    /** Without those that the user has taken back. */
    const wanted = (): DropzoneFile[] => files.filter(({ status }) => status !== Dropzone.CANCELED)
    // The sender gives only a promise, so just 0 and 100 are reported. A file of 2000 bytes counts
    // 0 and then 2000 bytes sent. The list is made anew each time, because a file may be cancelled
    // in between.
    const progress = (share: number): void => {
      for (const file of wanted()) zone.emit('uploadprogress', file, share, (file.size * share) / 100)
    }
    progress(0)
    this.send(files).then(
      (answer) => {
        progress(100)
        // This method of the library marks the files as done, emits 'success' and goes on with the
        // queue.
        return zone._finished(wanted(), answer, undefined)
      },
      (error: unknown) => {
        // Read when the sending fails, since the app may have changed the text meanwhile.
        const { dictResponseError: text } = zone.options
        // The screen's own words come before those of the server.
        const isUsual = text === this.texts.dictResponseError
        // If the sending fails with an Error 'Troppo grande', that message is shown as long as the
        // app has given no text. If it has given 'Riprova', 'Riprova' is shown. A failure that is
        // no Error gives the text in either case.
        return zone._errorProcessing(wanted(), isUsual && error instanceof Error ? error.message : text)
      },
    )
  }
}
