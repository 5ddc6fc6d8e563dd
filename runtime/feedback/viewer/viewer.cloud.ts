// The trace viewer of whoever runs the server: who was there on a day, the latest first, and what happened then.

import type { Moment } from '../../../common/moment'
import type { Collection } from '../../documents/collection'
import type { Session } from '../../session/session'
import { translatorOf } from '../../session/translation'
import type { FoundSession } from '../../trace/reading'
import { box, button, input, screenOf, span } from '../../view/design'
import { cell } from './look'
import {
  jsonLogExist,
  messagesOf,
  MsgDebug,
  readDirLog,
  Sessione,
  visitsShown,
  withLostWork,
} from './records.cloud'
import { rowsOn } from './rows'
import { TicketList } from './tickets.cloud'
import { visitsOf } from './visits'
import type { Visit } from './visits'

/** Whoever looks for an earlier one says its name. */
const MOST_SESSIONS = 300
/**
 * Five minutes in milliseconds, which isNear grants on both sides of the hour looked for.
 */
const LEEWAY = 5 * 60_000
/** How fields for a day have it. */
const ISO_DAY = 'YYYY-MM-DD'
/**
 * Stands for a missing name in the rows, in the heading of a trace and in the search, so typing
 * part of it finds visits without a name.
 */
const OSPITE = { t: 'Ospite' }

/**
 * Reading and filtering are apart: load fetches the sessions of a day and joins them to visits in
 * `found`, while filter picks from `found` without asking the server again. The screen is hidden
 * rather than closed when a visit or the tickets open, so comeBack can show the same list.
 */
export class SessionList extends screenOf('NorbexLibrary.SessionList', {
  cntPage: box({
    className: 'trace',
    children: {
      cntCerca: box({
        className: 'trace-bar',
        children: {
          fldGiorno: input({ type: 'date', title: 'Giorno' }),
          fldNome: input({
            type: 'text',
            autocomplete: 'off',
            title: 'Nome utente',
            placeholder: 'Nome utente',
          }),
          fldOra: input({ type: 'time', title: 'Ora' }),
          btnProblemi: button({ text: 'Solo problemi' }),
          btnAggiorna: button({ text: 'Aggiorna' }),
          btnSegnalazioni: button({ text: 'Segnalazioni' }),
          txtQuante: cell(),
        },
      }),
      hdrSessioni: box({
        className: 'trace-row trace-names',
        children: {
          cntHdrStart: box({ className: 'trace-time', children: { lblStart: cell('Inizio') } }),
          cntHdrEnd: box({ className: 'trace-time', children: { lblEnd: cell('Fine') } }),
          cntHdrNomeSess: box({ className: 'trace-name', children: { lblNomeSess: cell('Nome sessione') } }),
          cntHdrProblema: box({
            className: 'trace-rest',
            children: { lblProblema: cell('Ultimo problema') },
          }),
        },
      }),
      cntContainer: box({
        className: 'trace-rows',
        children: {
          tplSessione: box({
            className: 'trace-row trace-opens',
            children: {
              cntStart: box({ className: 'trace-time', children: { txtStart: cell() } }),
              cntEnd: box({ className: 'trace-time', children: { txtEnd: cell() } }),
              cntNomeSess: box({ className: 'trace-name', children: { txtNomeSess: cell() } }),
              cntProblema: box({ className: 'trace-rest', children: { txtProblema: cell() } }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private dmSessions!: Collection<Sessione>
  /**
   * All visits of the day last read, before any filter.
   */
  private found: readonly Visit[] = []
  /**
   * The visits that the rows show now; filter compares with them to see whether the rows must
   * change.
   */
  private listed: readonly Visit[] = []
  private onlyProblems = false

  static async load(session: Session): Promise<void> {
    await SessionList.show(session)?.load()
  }

  /** Shows the list as it was. */
  static async comeBack(session: Session): Promise<void> {
    // Rows that were read before are only made visible again. With none, because the screen is new
    // or the day was empty, the day is read once more.
    const list = SessionList.show(session)
    if (list?.found.length) list.cntPage.visible = true
    else await list?.load()
  }

  override onBuild(): void {
    const { cntCerca, cntContainer } = this.cntPage
    const { fldGiorno, fldNome, fldOra, btnProblemi, btnAggiorna, btnSegnalazioni } = cntCerca
    const { locale } = this.app
    const say = translatorOf(this.app)
    fldGiorno.value = locale.now().format(ISO_DAY)
    // Another day needs other sessions, so this reads anew. The name, the hour and the button for
    // problems only filter what is there.
    fldGiorno.onChange = () => this.load()
    btnAggiorna.onClick = () => this.load()
    btnSegnalazioni.onClick = () => this.showTickets()
    fldNome.onInput = () => this.filter()
    fldOra.onChange = () => this.filter()
    btnProblemi.onClick = () => {
      this.onlyProblems = !this.onlyProblems
      btnProblemi.className = this.onlyProblems ? 'trace-alarm' : ''
      this.filter()
    }
    this.dmSessions = rowsOn(
      this,
      Sessione,
      cntContainer.tplSessione,
      ({ sessionID, start, end, sessionName, problema }, row) => {
        row.cntStart.txtStart.innerText = locale.moment(start).format('LT')
        row.cntEnd.txtEnd.innerText = end ? locale.moment(end).format('LT') : ''
        // A guest's session name is empty rather than missing, so `||` is needed here where `??`
        // would leave the cell blank.
        row.cntNomeSess.txtNomeSess.innerText = sessionName || say(OSPITE)
        row.cntProblema.txtProblema.innerText = say({ t: problema ?? '' })
        // The row knows only an id; onClickSession uses it to find the visit with all its
        // sessions.
        row.onClick = () => this.onClickSession(sessionID ?? '')
      },
    )
  }

  async load(): Promise<void> {
    this.cntPage.visible = true
    const day = this.day()
    // endOf changes a moment in place, so the end of the day is taken from a clone and `day` stays
    // at midnight.
    const sessions = await readDirLog(this.app, day.toDate(), day.clone().endOf('day').toDate())
    // visitsOf relies on getting the sessions with the latest first, and `found` keeps that order
    // for the cut in filter.
    this.found = await withLostWork(this.app, visitsOf(sessions))
    this.filter()
  }

  async onClickSession(sessionID: string): Promise<void> {
    // A visit is known by the id of its latest session, the first in its list. The ids of its
    // earlier sessions find nothing here.
    const visit = this.found.find(({ sessions: [latest] }) => latest?.sessionID === sessionID)
    if (!visit) return
    this.cntPage.visible = false
    await Debug.load(this.app, visit.sessions)
  }

  private async showTickets(): Promise<void> {
    this.cntPage.visible = false
    // The ways back and onward are handed over as functions, so the ticket screen needn't import
    // this module, which imports it already.
    await TicketList.load(this.app, {
      goBack: () => SessionList.comeBack(this.app),
      openTrace: (address) => Debug.show(this.app)!.open(address),
    })
  }

  /** With the hour, the moment of that day. */
  private day(hour = ''): Moment {
    // The hour is put behind the day with a space, as in "<day> 14:30". Without an hour, trim
    // drops the space and the result is midnight. An emptied day field counts as today.
    const { locale } = this.app
    const day = String(this.cntPage.cntCerca.fldGiorno.value || locale.now().format(ISO_DAY))
    return locale.moment(`${day} ${hour}`.trim())
  }

  private filter(): void {
    const say = translatorOf(this.app)
    const { fldOra, fldNome, txtQuante } = this.cntPage.cntCerca
    // 0 stands for no hour, and the test of the hour below is then skipped.
    const moment = fldOra.value ? this.day(String(fldOra.value)).valueOf() : 0
    const name = String(fldNome.value ?? '')
      .trim()
      .toLowerCase()
    // All three conditions must hold. An empty name is part of any text, so it lets every visit
    // through.
    const wanted = this.found.filter(
      (visit) =>
        (visit.name || say(OSPITE)).toLowerCase().includes(name) &&
        (!this.onlyProblems || visit.problem) &&
        (!moment || isNear(visit, moment)),
    )
    // The latest come first, so the cut drops the earliest. Of 450 matches the rows get 300, and
    // the text above them gives both numbers.
    const shown = wanted.slice(0, MOST_SESSIONS)
    txtQuante.innerText =
      shown.length < wanted.length
        ? say({ t: 'Le ultime @shown di @count visite' }, { shown: shown.length, count: wanted.length })
        : say({ t: 'Visite: @count' }, { count: wanted.length })
    // Whoever taps a row while he still types must hit it.
    const isSame = shown.length === this.listed.length && shown.every((visit, i) => visit === this.listed[i])
    // Visits are compared as objects: typing another letter that leaves the same matches keeps the
    // rows, while a new reading makes new visits and so new rows. The count is written before this
    // return and is up to date either way.
    if (isSame) return
    this.listed = shown
    this.dmSessions.collection = visitsShown(this.app, shown)
  }
}

/** Nobody remembers the minute exactly. */
function isNear({ start, end }: Visit, moment: number): boolean {
  // For a visit from 14:00 to 14:20, 13:56 and 14:24 are near, while 13:55 and 14:25 are just
  // outside. A visit without an end is still going on, so only its start limits it.
  return start.getTime() < moment + LEEWAY && (end?.getTime() ?? Infinity) > moment - LEEWAY
}

/**
 * Shows the messages of one visit, or of a single session that a ticket points to. Both ways end
 * in the load of the instance, which writes the heading and fills the rows.
 */
export class Debug extends screenOf('NorbexLibrary.Debug', {
  cntPage: box({
    className: 'trace',
    children: {
      hdrDebug: box({
        className: 'trace-bar',
        children: {
          btnElenco: button({ text: '‹ Elenco' }),
          cntIntestazione: box({ children: { lblDebug: cell('Debug') } }),
        },
      }),
      cntContainer: box({
        className: 'trace-rows',
        children: {
          tplDebug: box({
            className: 'trace-row trace-opens',
            children: {
              cntOra: box({ className: 'trace-time', children: { txtDate: cell() } }),
              cntDebug: box({
                className: 'trace-rest',
                children: {
                  txtFrase: cell(),
                  txtDebug: span({ className: 'trace-more', visible: false }),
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
      await this.close()
      // The list may have been left hidden or never opened, as when a ticket led here; comeBack
      // handles both.
      await SessionList.comeBack(this.app)
    }
    const { locale } = this.app
    const say = translatorOf(this.app)
    this.dmMessaggi = rowsOn(
      this,
      MsgDebug,
      cntContainer.tplDebug,
      ({ dataora, frase, grave, messaggio, telefono }, row) => {
        const { txtFrase, txtDebug } = row.cntDebug
        if (dataora) row.cntOra.txtDate.innerText = locale.moment(dataora).format('LTS')
        const sentence = frase ?? ''
        // The phone's mark is put around the sentence by translation, so its place in the text can
        // differ by language.
        txtFrase.innerText = telefono ? say({ t: 'Telefono: @sentence' }, { sentence }) : sentence
        txtFrase.className = grave ? 'trace-alarm' : ''
        row.onClick = () => {
          txtDebug.innerHTML = messaggio ?? ''
          // Each tap turns the details on or off. A message without details keeps them hidden.
          txtDebug.visible = Boolean(messaggio) && !txtDebug.visible
        }
      },
    )
  }

  async load(sessions: readonly FoundSession[]): Promise<void> {
    // The latest session comes first, so the last one began the visit and gives the heading its
    // name and time. An empty list gives the text that the session is gone.
    const first = sessions.at(-1)
    const say = translatorOf(this.app)
    this.cntPage.hdrDebug.cntIntestazione.lblDebug.innerText = first
      ? `${first.sessionName || say(OSPITE)}, ${this.app.locale.moment(first.start).format('L LT')}`
      : say({ t: 'Questa sessione non c’è più' })
    this.dmMessaggi.collection = await messagesOf(this.app, sessions)
  }

  /** Opens the trace of one session. `address`: as the cloud gives it for that session. */
  async open(address: string): Promise<void> {
    // When nothing is found, load gets an empty list instead of an error, and the heading says so.
    const found = await jsonLogExist(this.app, address)
    await this.load(found ? [found] : [])
  }
}
