// The trace viewer of the app's maintainers: the sessions, the newest first, and what happened in one of them.

import { box, lastSegment, screenOf, text } from '../../../runtime'
import type { Collection, File, Session } from '../../../runtime'
import { formatData } from '../../library/dates'
import { vlDateFormat } from '../../valueLists/makerLibrary'
import { listOn } from '../shared/rows'
import { getDBGCollMessages, jsonLogExist, MsgDebug, readDirLog, Sessione } from './records'

/** The lists make further rows when somebody scrolls there. */
const ROWS_AT_ONCE = 50
/**
 * Shared by the headings and the rows beneath them, so that their columns line up.
 */
const ROW = 'd-flex bg-color-white mb-2 rounded align-items-center justify-content-between p-3'
/**
 * The fixed width of 140px neither grows nor shrinks, so the times stay in line whatever the name
 * beside them.
 */
const TIME = { className: 'col-2', style: { flex: '0 0 140px' } } as const
/**
 * The list needs a height of its own to scroll by itself: further rows are made when somebody
 * scrolls in it.
 */
const ROWS = { height: '100vh', overflowY: 'auto' } as const
/**
 * Without a title the text key is left out altogether instead of being set to undefined. Rows use
 * it so, and fill the cell later.
 */
const cell = (title?: string) => text({ type: 'span', ...(title !== undefined && { text: title }) })

/**
 * Lists the stored sessions and opens the file of the one tapped. Each load() reads the whole
 * directory again, so coming back from a trace also shows sessions that were added meanwhile.
 */
export class SessionList extends screenOf('NorbexLibrary.SessionList', {
  cntPage: box({
    style: { width: '100%' },
    children: {
      hdrSessioni: box({
        className: ROW,
        style: { fontWeight: '600' },
        children: {
          cntHdrStart: box({ ...TIME, children: { lblStart: cell('Inizio') } }),
          cntHdrEnd: box({ ...TIME, children: { lblEnd: cell('Fine') } }),
          cntHdrNomeSess: box({ className: 'col-8', children: { lblNomeSess: cell('Nome sessione') } }),
        },
      }),
      cntContainer: box({
        style: ROWS,
        children: {
          tplSessione: box({
            className: `${ROW} cursor-pointer`,
            children: {
              cntStart: box({ ...TIME, children: { txtStart: cell() } }),
              cntEnd: box({ ...TIME, children: { txtEnd: cell() } }),
              cntNomeSess: box({ className: 'col-8', children: { txtNomeSess: cell() } }),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * Made in onBuild() and filled by load(). The rows follow from what is assigned to its
   * collection.
   */
  private dmSessions!: Collection<Sessione>

  /**
   * Shows the screen first and reads afterwards. If show() gives no screen, nothing is read.
   */
  static async load(session: Session): Promise<void> {
    await SessionList.show(session)?.load()
  }

  override onBuild(): void {
    const { tplSessione } = this.cntPage.cntContainer
    this.dmSessions = listOn(
      this,
      Sessione,
      tplSessione,
      ({ sessionID, start, end, sessionName }, row) => {
        // A session may lack either time, and its cell then stays empty.
        row.cntStart.txtStart.innerText = start ? formatData(start, vlDateFormat.DataOra) : ''
        row.cntEnd.txtEnd.innerText = end ? formatData(end, vlDateFormat.DataOra) : ''
        row.cntNomeSess.txtNomeSess.innerText = sessionName ?? ''
        row.onClick = () => this.onClickSession(sessionID ?? '')
      },
      { pageSize: ROWS_AT_ONCE },
    )
    // Set once, before load() gives the list any sessions. The newest stands on top through this
    // order, whatever order the directory is read in.
    this.dmSessions.orderBy = 'start desc'
  }

  async load(): Promise<void> {
    // Needed when the list comes back, because onClickSession() hides it.
    this.cntPage.visible = true
    this.dmSessions.collection = await readDirLog(this.app)
  }

  async onClickSession(sessionID: string): Promise<void> {
    // The file is looked for before the list is hidden. If it is gone, the list stays where it is
    // and the tap has no effect.
    const file = await jsonLogExist(this.app, sessionID)
    if (!file) return
    this.cntPage.visible = false
    await Debug.load(this.app, file)
  }
}

/**
 * Shows the messages of a single file, which the caller has already found.
 */
export class Debug extends screenOf('NorbexLibrary.Debug', {
  cntPage: box({
    style: { width: '100%' },
    children: {
      hdrDebug: box({
        className: ROW,
        style: { fontWeight: '600' },
        children: {
          // The name of the file needs more room than the column has.
          cntIntestazione: box({
            className: 'col-2',
            style: { whiteSpace: 'nowrap' },
            children: { lblDebug: cell('Debug') },
          }),
        },
      }),
      cntContainer: box({
        style: ROWS,
        children: {
          tplDebug: box({
            className: `${ROW} cursor-pointer`,
            children: {
              cntDebug: box({ className: 'col-12', children: { txtDate: cell(), txtDebug: cell() } }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private dmMessaggi!: Collection<MsgDebug>

  static async load(session: Session, file: File): Promise<void> {
    await Debug.show(session)?.load(file)
  }

  override onBuild(): void {
    const { hdrDebug, cntContainer } = this.cntPage
    // The whole header leads back, not a button in it. It closes this screen and then loads the
    // list anew.
    hdrDebug.onClick = async () => {
      await this.close()
      await SessionList.load(this.app)
    }
    const { tplDebug } = cntContainer
    this.dmMessaggi = listOn(
      this,
      MsgDebug,
      tplDebug,
      ({ dataora, messaggio }, { cntDebug }) => {
        // A message without a time keeps its date cell empty, and its text is shown all the same.
        if (dataora) cntDebug.txtDate.innerText = formatData(dataora, vlDateFormat.DataOraSec)
        cntDebug.txtDebug.innerHTML = ` ${messaggio}`
      },
      { pageSize: ROWS_AT_ONCE },
    )
  }

  async load(file: File): Promise<void> {
    // Only the last part of the path is shown. It is set before the messages are read, so the
    // heading is right while a long file is still loading.
    this.cntPage.hdrDebug.cntIntestazione.lblDebug.innerText = `File:  ${lastSegment(file.path)}`
    // Replaces the messages of the file shown before, so one screen can serve one file after
    // another.
    this.dmMessaggi.collection = await getDBGCollMessages(this.app, file)
  }
}
