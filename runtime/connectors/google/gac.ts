// Makes documents from templates: a script of the app's author fills them in the user's drive, and they come back as files.

import { asRecord, isRecord } from '../../../common/values'
import type { File } from '../../fs/file'
import type { Session } from '../../session/session'
import { servicesOf } from '../request'
import { API_ERROR, explained, GoogleClient } from './authorisation'
import type { GoogleOptions } from './authorisation'

export interface DocumentRequest {
  /** The name of the template. */
  load: string
  /** The path under which the new document is saved. */
  save: string
  /** What takes the places in the template. */
  set?: Readonly<Record<string, unknown>>
  scriptId?: string
  devMode?: boolean
  /** The new document is also written here. */
  export?: File
  /** "application/pdf", unless another type is named. */
  format?: string
}

const PDF = 'application/pdf'
const SCOPES = ['documents', 'drive', 'script.external_request'].map(
  (name) => `https://www.googleapis.com/auth/${name}`,
)
const SCRIPT_ERROR = 'Error while script execution'

export class GAC extends GoogleClient {
  constructor(app: Session, options?: GoogleOptions) {
    super(app, 'gauth', SCOPES, options)
  }

  /** Gives the id of the new document. */
  async exec({
    load,
    save,
    set,
    scriptId = '',
    devMode = false,
    export: file,
    format,
  }: DocumentRequest): Promise<string> {
    if (!load || !save) throw new Error('Missing parameters for the creation of document')
    const { googleScriptUrl } = servicesOf(this.app.application)
    const parameters = [{ templateName: load, filePath: save, set }]
    const answer = await explained(API_ERROR, () =>
      this.ask(`${googleScriptUrl}/v1/scripts/${encodeURIComponent(scriptId)}:run`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ devMode, function: 'exec', parameters }),
      }),
    )
    const id = documentIn(answer.json)
    if (file) await this.download(file, id, format)
    return id
  }

  async downloadDOC(file: File, docID: string, format?: string): Promise<void> {
    await this.refresh()
    await this.download(file, docID, format)
  }

  /** The document's address for browsers. */
  async getGdriveUrl(docID: string): Promise<string> {
    const { json } = await this.ask(`${this.driveFile(docID)}?fields=webViewLink`)
    return isRecord(json) && typeof json.webViewLink === 'string' ? json.webViewLink : ''
  }

  private async download(file: File, docID: string, format = PDF): Promise<void> {
    const address = `${this.driveFile(docID)}/export?mimeType=${encodeURIComponent(format)}`
    const { bytes } = await explained('Error during download: ', () => this.ask(address))
    await file.writeContent(bytes)
  }

  private driveFile(docID: string): string {
    return `${servicesOf(this.app.application).googleApiUrl}/drive/v3/files/${encodeURIComponent(docID)}`
  }
}

interface ScriptAnswer {
  readonly error?: { readonly details?: readonly ScriptFault[] }
  readonly response?: { readonly result?: { readonly id?: string } }
}

interface ScriptFault {
  readonly errorMessage?: string
  readonly scriptStackTraceElements?: readonly { readonly function: string; readonly lineNumber: number }[]
}

function documentIn(answer: unknown): string {
  const { error, response } = asRecord(answer) as ScriptAnswer
  const fault = error?.details?.[0]
  if (fault) {
    const { errorMessage = '', scriptStackTraceElements: stack } = fault
    const places = stack?.map((place) => `${place.function}:${place.lineNumber} `).join('')
    const trace = places === undefined ? '' : `Script error stacktrace: ${places}`
    throw new Error(`Script error message: ${errorMessage}${trace}`)
  }
  if (error || !response?.result?.id) throw new Error(SCRIPT_ERROR)
  return response.result.id
}
