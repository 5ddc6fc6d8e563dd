// The trace viewer of the app's maintainers: who was there on a day, the latest first, and what happened then.

import { box, plainButton, plainInput, screenOf, text } from '../../../runtime'
import type { Collection, Session } from '../../../runtime'
import type { FoundSession } from '../../../runtime/cloud'
import { formatData, inTown, ISO_DAY } from '../../library/dates'
import { vlDateFormat } from '../../valueLists/makerLibrary'
import { listOn } from '../shared/rows'
import { ALARM, cell, FIELD, HEAD, NAME, PAGE, REST, ROW, ROWS, TIME } from './layout'
import {
  jsonLogExist,
  messagesOf,
  MsgDebug,
  readDirLog,
  Sessione,
  visitsShown,
  withLostOrders,
} from './records.cloud'
import { TicketList } from './tickets.cloud'
import { visitsOf } from './visits'
import type { Visit } from './visits'

/** The lists make further rows when somebody scrolls there. */
const ROWS_AT_ONCE = 50
/** Whoever looks for an earlier one says its name. */
const MOST_SESSIONS = 300
/**
 * Five minutes in milliseconds: 300000. It widens a visit on both sides.
 */
const LEEWAY = 5 * 60_000

/**
 * Reading and filtering are kept apart: load() fetches a whole day into found, and filter()
 * chooses from it without asking the cloud again. Name, hour and the problem button therefore only
 * filter, while another day or the refresh button reads anew.
 */
export class SessionList extends screenOf('NorbexLibrary.SessionList', {
  cntPage: box({
    style: PAGE,
    children: {
      cntCerca: box({
        ...HEAD,
        children: {
          fldGiorno: plainInput({ type: 'date', title: 'Giorno', style: FIELD }),
          fldNome: plainInput({
            type: 'text',
            autocomplete: 'off',
            title: 'Nome utente',
            placeholder: 'Nome utente',
            style: FIELD,
          }),
          fldOra: plainInput({ type: 'time', title: 'Ora', style: FIELD }),
          btnProblemi: plainButton({ text: 'Solo problemi', style: FIELD }),
          btnAggiorna: plainButton({ text: 'Aggiorna', style: FIELD }),
          btnSegnalazioni: plainButton({ text: 'Segnalazioni', style: FIELD }),
          txtQuante: cell(),
        },
      }),
      hdrSessioni: box({
        className: ROW,
        style: { fontWeight: '600' },
        children: {
          cntHdrStart: box({ ...TIME, children: { lblStart: cell('Inizio') } }),
          cntHdrEnd: box({ ...TIME, children: { lblEnd: cell('Fine') } }),
          cntHdrNomeSess: box({ ...NAME, children: { lblNomeSess: cell('Nome sessione') } }),
          cntHdrProblema: box({ ...REST, children: { lblProblema: cell('Ultimo problema') } }),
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
              cntNomeSess: box({ ...NAME, children: { txtNomeSess: cell() } }),
              cntProblema: box({ ...REST, children: { txtProblema: cell() } }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private dmSessions!: Collection<Sessione>
  /**
   * All visits of the chosen day, before any filter. A tapped row is looked up here, and
   * comeBack() takes an empty list as a reason to read again.
   */
  private found: readonly Visit[] = []
  /**
   * What the rows show now, kept to compare with the next result of the filter.
   */
  private listed: readonly Visit[] = []
  private onlyProblems = false

  static async load(session: Session): Promise<void> {
    await SessionList.show(session)?.load()
  }

  /** Shows the list as it was. */
  static async comeBack(session: Session): Promise<void> {
    const list = SessionList.show(session)
    // Only the visibility changes when there are visits, so filters and rows stay as they were
    // left. With none found, as when the viewer was opened elsewhere first, the day is read.
    if (list?.found.length) list.cntPage.visible = true
    else await list?.load()
  }

  override onBuild(): void {
    const { cntCerca, cntContainer } = this.cntPage
    const { fldGiorno, fldNome, fldOra, btnProblemi, btnAggiorna, btnSegnalazioni } = cntCerca
    // Today is filled in before the first load(), which takes its day from this field.
    fldGiorno.value = formatData(new Date(), ISO_DAY)
    fldGiorno.onChange = () => this.load()
    btnAggiorna.onClick = () => this.load()
    btnSegnalazioni.onClick = () => this.showTickets()
    fldNome.onInput = () => this.filter()
    fldOra.onChange = () => this.filter()
    btnProblemi.onClick = () => {
      this.onlyProblems = !this.onlyProblems
      // The style is given as a whole, so FIELD must be spread in again, or the button would lose
      // its look. An empty colour takes the alarm off.
      btnProblemi.style = { ...FIELD, color: this.onlyProblems ? ALARM : '' }
      this.filter()
    }
    this.dmSessions = listOn(
      this,
      Sessione,
      cntContainer.tplSessione,
      ({ sessionID, start, end, sessionName, problema }, row) => {
        row.cntStart.txtStart.innerText = formatData(start!, vlDateFormat.Ora)
        // A visit without an end shows an empty cell, not a made-up time.
        row.cntEnd.txtEnd.innerText = end ? formatData(end, vlDateFormat.Ora) : ''
        row.cntNomeSess.txtNomeSess.innerText = sessionName || 'Ospite'
        row.cntProblema.txtProblema.innerText = problema ?? ''
        // Rows carry only the ID of a session. onClickSession() finds the visit behind it.
        row.onClick = () => this.onClickSession(sessionID ?? '')
      },
      { pageSize: ROWS_AT_ONCE },
    )
  }

  /**
   * Also makes the list visible again, since opening a visit or the tickets hides it.
   */
  async load(): Promise<void> {
    this.cntPage.visible = true
    // A cleared date field counts as today. The range goes from the start of that day to its end,
    // as the town's clock has it, not the browser's.
    const day = inTown(String(this.cntPage.cntCerca.fldGiorno.value || formatData(new Date(), ISO_DAY)))
    const sessions = await readDirLog(this.app, day.toDate(), day.clone().endOf('day').toDate())
    // found is replaced only when both reads have succeeded. If one fails, the former visits stay.
    this.found = await withLostOrders(this.app, visitsOf(sessions))
    this.filter()
  }

  async onClickSession(sessionID: string): Promise<void> {
    // A visit is known by its first session, the latest one, so only that ID can match. Tapping
    // then opens all its sessions together. An ID that no longer belongs to a found visit does
    // nothing.
    const visit = this.found.find(({ sessions: [latest] }) => latest?.sessionID === sessionID)
    if (!visit) return
    this.cntPage.visible = false
    await Debug.load(this.app, visit.sessions)
  }

  private async showTickets(): Promise<void> {
    this.cntPage.visible = false
    // Both ways out are handed over as functions: one returns to this list without reading again
    // where it can, the other opens the trace of a ticket directly.
    await TicketList.load(this.app, {
      goBack: () => SessionList.comeBack(this.app),
      openTrace: (address) => Debug.show(this.app)!.open(address),
    })
  }

  /**
   * Runs at each letter typed, so it works only on what is in memory. All conditions must hold
   * together; an empty name fits every visit, because every text includes the empty one.
   */
  private filter(): void {
    const { fldGiorno, fldOra, fldNome, txtQuante } = this.cntPage.cntCerca
    // Zero stands for no hour chosen, and switches that condition off. Otherwise day and hour are
    // joined, such as '2024-03-05 14:30', and read in the town's time.
    const moment = fldOra.value ? inTown(`${String(fldGiorno.value)} ${String(fldOra.value)}`).valueOf() : 0
    const name = String(fldNome.value ?? '')
      .trim()
      .toLowerCase()
    const wanted = this.found.filter(
      (visit) =>
        (visit.name || 'Ospite').toLowerCase().includes(name) &&
        (!this.onlyProblems || visit.problem) &&
        (!moment || isNear(visit, moment)),
    )
    const shown = wanted.slice(0, MOST_SESSIONS)
    // Tells openly when rows are cut: 450 matches give «Le ultime 300 di 450 visite», while 300 or
    // fewer give just their number.
    txtQuante.innerText =
      shown.length < wanted.length
        ? `Le ultime ${shown.length} di ${wanted.length} visite`
        : `Visite: ${wanted.length}`
    // Whoever taps a row while he still types must hit it.
    const isSame = shown.length === this.listed.length && shown.every((visit, i) => visit === this.listed[i])
    if (isSame) return
    this.listed = shown
    this.dmSessions.collection = visitsShown(this.app, shown)
  }
}

/** Nobody remembers the minute exactly. */
function isNear({ start, end }: Visit, moment: number): boolean {
  // A visit from 10:00 to 10:20 is found for 9:56 and for 10:24, but not for 9:55 or 10:25, since
  // both comparisons are strict. One without an end counts as still going on, so any later moment
  // fits.
  return start.getTime() < moment + LEEWAY && (end?.getTime() ?? Infinity) > moment - LEEWAY
}

/**
 * Shows the items of one visit, or of one session when a ticket leads here. Both ways end in
 * load(), so the heading and the rows are made in one place.
 */
export class Debug extends screenOf('NorbexLibrary.Debug', {
  cntPage: box({
    style: PAGE,
    children: {
      hdrDebug: box({
        ...HEAD,
        children: {
          btnElenco: plainButton({ text: '‹ Elenco', style: FIELD }),
          cntIntestazione: box({ children: { lblDebug: cell('Debug') } }),
        },
      }),
      cntContainer: box({
        style: ROWS,
        children: {
          tplDebug: box({
            className: `${ROW} cursor-pointer`,
            children: {
              cntOra: box({ ...TIME, children: { txtDate: cell() } }),
              cntDebug: box({
                style: { flex: '1 1 0', overflowWrap: 'anywhere' },
                children: {
                  txtFrase: cell(),
                  txtDebug: text({ type: 'span', className: 'd-block quiet font-13 mt-1', visible: false }),
                },
              }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private dmMessaggi!: Collection<MsgDebug>

  /** `sessions`: those of a visit, the latest first. */
  static async load(session: Session, sessions: readonly FoundSession[]): Promise<void> {
    await Debug.show(session)?.load(sessions)
  }

  override onBuild(): void {
    const { hdrDebug, cntContainer } = this.cntPage
    hdrDebug.btnElenco.onClick = async () => {
      // This screen closes before the list comes back, as the list was only hidden, not closed.
      await this.close()
      await SessionList.comeBack(this.app)
    }
    this.dmMessaggi = listOn(
      this,
      MsgDebug,
      cntContainer.tplDebug,
      ({ dataora, frase, grave, messaggio, telefono }, row) => {
        const { txtFrase, txtDebug } = row.cntDebug
        if (dataora) row.cntOra.txtDate.innerText = formatData(dataora, 'HH:mm:ss')
        txtFrase.innerText = `${telefono ? 'Telefono: ' : ''}${frase}`
        if (grave) txtFrase.style = { color: ALARM, fontWeight: '600' }
        // The raw message is put in only when somebody taps, and each further tap hides or shows
        // it again. Until then the row has just its sentence.
        row.onClick = () => {
          txtDebug.innerHTML = ` ${messaggio}`
          txtDebug.visible = !txtDebug.visible
        }
      },
      { pageSize: ROWS_AT_ONCE },
    )
  }

  async load(sessions: readonly FoundSession[]): Promise<void> {
    // The sessions come latest first, so the last one is where the visit began. Its name and start
    // make the heading. An empty list has none, and the heading says that the session is gone.
    const first = sessions.at(-1)
    this.cntPage.hdrDebug.cntIntestazione.lblDebug.innerText = first
      ? `${first.sessionName || 'Ospite'}, ${formatData(first.start, vlDateFormat.DataOra)}`
      : 'Questa sessione non c’è più'
    this.dmMessaggi.collection = await messagesOf(this.app, sessions)
  }

  /** Opens the trace of one session. `address`: as the cloud gives it for that session. */
  async open(address: string): Promise<void> {
    const found = await jsonLogExist(this.app, address)
    // A session that isn't found becomes an empty list, so load() still runs and clears the rows
    // of an earlier trace.
    await this.load(found ? [found] : [])
  }
}
