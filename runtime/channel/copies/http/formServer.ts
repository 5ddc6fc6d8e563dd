// A server of the older synchronisation: forms are posted to its address, and its answers are JSON.

import { plainText } from '../../../../common/texts'
import { isRecord, parseJson } from '../../../../common/values'
import { DataMap } from '../../../dataMaps/dataMap'
import { toError } from '../../../errors/exceptions'
import type { Session } from '../../../session/session'
import type { DataType } from '../../../values/convert'
import { attribute, decoded, listIn, textToValue, valueToText } from './changeForms'
import type { SentDocument } from './changeForms'

const FORMAT = 1
const SECOND = 1000
const SERVER_DATE = 'DD-MM-YYYY HH:mm:ss'
/** The server's codes of column types. */
const COLUMN_TYPES: Readonly<Record<string, DataType>> = {
  1: 'i',
  2: 'f',
  3: 'd',
  4: 'd',
  5: 'vc',
  6: 'da',
  7: 'ti',
  8: 'dt',
  10: 'bl',
}

export interface ServerSettings {
  /** A password only goes to an encrypted address. */
  readonly url: string
  readonly username?: string
  readonly password?: string
  /** Seconds in which the server must say that it is there. 0: nobody asks. */
  readonly checkServer?: number
  /** Seconds for each request. 0: no limit. */
  readonly connectionTimeout?: number
}

export class FormServer {
  /** Milliseconds that it has worked, and that its answers were on their way. */
  readonly times = { server: 0, network: 0 }

  constructor(
    private readonly session: Session,
    private readonly settings: ServerSettings,
  ) {
    const { protocol, hostname } = new URL(settings.url)
    if (settings.password && protocol !== 'https:' && !['localhost', '127.0.0.1'].includes(hostname))
      throw new Error('The password of the synchronisation may only go to an address with "https:"')
  }

  /** Runs a command of the server. Null when it isn't there or refuses. */
  async query(command: string, parameters: readonly unknown[] = []): Promise<DataMap | null> {
    if (!(await this.isReachable())) return null
    const values = parameters.map((value) => `<par${attribute('val', valueToText(value, this.session))}/>`)
    const root = await this.post('qry', attribute('cmd', command), values)
    return root && this.readRows(root)
  }

  async isReachable(): Promise<boolean> {
    const { url, checkServer = 5 } = this.settings
    if (checkServer === 0 || (this.session.runsLocally() && !this.session.device.isInsideShell())) return true
    const { error, status = 0 } = await this.session.fs.url(url).get({ timeOut: checkServer * SECOND })
    if (!error && status < 400) return true
    const reason = error ? toError(error).message : `status ${status}`
    this.session.dttobj.addWarning('', `The server isn’t there: ${reason}`)
    return false
  }

  /** Gives the answer of the server, or null when it has refused. */
  async post(element: string, attributes: string, content: readonly string[]): Promise<SentDocument | null> {
    const { url, username = '', password = '', connectionTimeout = 0 } = this.settings
    const login = attribute('username', username) + attribute('password', password)
    const start = performance.now()
    const answer = await this.session.fs.url(url).post({
      params: {
        SYNCDATA: `<${element}${login}${attributes}>${content.join('')}</${element}>`,
        WCI: 'SYNC',
        FTR: FORMAT,
      },
      ...(connectionTimeout > 0 && { timeOut: connectionTimeout * SECOND }),
    })
    if (answer.error) throw answer.error
    const text = plainText(answer.body ?? '')
    this.session.dttobj.log(`Received ${text.length} chars from server`)
    const read = parseJson(text)
    const root = isRecord(read) ? read[element] : undefined
    if (!isRecord(root)) throw new Error('The server’s answer can’t be read')
    const worked = Number(root.elapsedMS ?? 0)
    this.times.server += worked
    this.times.network += performance.now() - start - worked
    if (root.canceled !== 'yes' && !root.error) return root
    this.session.dttobj.addWarning('', `The server has refused: ${decoded(root.error ?? 'canceled')}`)
    return null
  }

  private readRows({ MD, Rows }: SentDocument): DataMap {
    const columns = listIn(isRecord(MD) ? MD.Column : undefined).map(({ Name, Type }) => ({
      name: plainText(Name),
      datatype: COLUMN_TYPES[plainText(Type)],
    }))
    const map = new DataMap(this.session)
    map.schema = { p: columns.map((column) => ({ ...column, unbound: true })) }
    for (const row of listIn(isRecord(Rows) ? Rows.Row : undefined)) {
      const values = columns.map(({ name, datatype }, i) => [
        name,
        textToValue(row[`c${i + 1}`], datatype, this.session, SERVER_DATE),
      ])
      map.add(Object.fromEntries(values) as Record<string, unknown>)
    }
    return map
  }
}
