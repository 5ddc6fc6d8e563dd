// What testers have told, for whoever runs the server. Only here can tickets of a server for users be read and removed.

import {
  box,
  Collection,
  defineSchema,
  documentClass,
  link,
  plainButton,
  screenOf,
  text,
} from '../../../runtime'
import type { Session } from '../../../runtime'
import { askForOwner } from '../../../runtime/cloud'
import { formatData } from '../../library/dates'
import { vlDateFormat } from '../../valueLists/makerLibrary'
import { showConfirmMessage } from '../shared/messages'
import { listOn, Pages } from '../shared/rows'
import { cell, FIELD, HEAD, PAGE, ROW, ROWS } from './layout'
import { checkReader } from './records.cloud'

/** As many as the cloud gives at a time. */
const PAGE_SIZE = 10

/**
 * The field names are also the keys of the server's answer, because read() spreads each parsed
 * ticket straight into the constructor. Renaming a field here without the server would leave it
 * unfilled.
 */
class Segnalazione extends documentClass(
  defineSchema({
    name: 'NorbexLibrary.Segnalazione',
    memory: {
      id: { type: 'vc' },
      code: { type: 'i' },
      authorname: { type: 'vc' },
      description: { type: 'vc' },
      buildname: { type: 'vc' },
      creationdate: { type: 'dt' },
      screenshot: { type: 'vc' },
      trace: { type: 'vc' },
    },
  }),
) {}

interface Neighbours {
  readonly goBack: () => Promise<void>
  /** Shows what had happened in the session of a tester. */
  readonly openTrace: (address: string) => Promise<void>
}

export class TicketList extends screenOf('NorbexLibrary.TicketList', {
  cntPage: box({
    style: PAGE,
    children: {
      hdrSegnalazioni: box({
        ...HEAD,
        children: {
          btnElenco: plainButton({ text: '‹ Elenco', style: FIELD }),
          lblSegnalazioni: cell('Segnalazioni'),
        },
      }),
      cntContainer: box({
        style: ROWS,
        children: {
          tplSegnalazione: box({
            className: ROW,
            style: { flexWrap: 'wrap', gap: '12px' },
            children: {
              cntTesto: box({
                style: { flex: '1 1 50%', overflowWrap: 'anywhere', whiteSpace: 'pre-line' },
                children: {
                  txtAutore: text({ type: 'span', className: 'd-block quiet font-13 mb-1' }),
                  txtTesto: cell(),
                },
              }),
              lnkImmagine: link({ text: 'Immagine', target: '_blank' }),
              btnTraccia: plainButton({ text: 'Che cosa è successo', style: FIELD }),
              btnElimina: plainButton({ text: 'Elimina', style: FIELD }),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * Set by load() before anything is read. The handlers made in onBuild() look it up only when
   * somebody taps, so they may be wired before it is there.
   */
  private neighbours!: Neighbours
  private list!: Collection<Segnalazione>
  private pages!: Pages<Segnalazione>

  /**
   * Does nothing if show() gives no screen. The neighbours come as functions, so this screen
   * needn't import the viewer that imports it.
   */
  static async load(session: Session, neighbours: Neighbours): Promise<void> {
    await TicketList.show(session)?.load(neighbours)
  }

  /**
   * Wires the header, the row template and the paging once. Nothing is read here: the first page
   * comes with renew(), when load() has stored the neighbours.
   */
  override onBuild(): void {
    const { hdrSegnalazioni, cntContainer } = this.cntPage
    hdrSegnalazioni.btnElenco.onClick = async () => {
      await this.close()
      await this.neighbours.goBack()
    }
    this.list = listOn(this, Segnalazione, cntContainer.tplSegnalazione, (ticket, row) => {
      const { code, authorname, creationdate, buildname, description, screenshot, trace } = ticket
      // The name of the build is left out when it is empty, so that no separator dangles: «12.
      // Anna · date» instead of «12. Anna · date · ».
      row.cntTesto.txtAutore.innerText = [
        `${code}. ${authorname}`,
        formatData(creationdate!, vlDateFormat.DataOra),
        ...(buildname ? [buildname] : []),
      ].join(' · ')
      row.cntTesto.txtTesto.innerText = description ?? ''
      // A ticket without a picture or a trace hides the matching control. That is also what the
      // assertion on the trace in the handler below rests on.
      row.lnkImmagine.visible = Boolean(screenshot)
      row.lnkImmagine.href = screenshot ?? ''
      row.btnTraccia.visible = Boolean(trace)
      row.btnTraccia.onClick = async () => {
        await this.close()
        await this.neighbours.openTrace(trace!)
      }
      row.btnElimina.onClick = () => this.remove(ticket)
    })
    // Pages asks for more by offset, and read() answers with one page as a collection. The size
    // must match what the cloud gives at a time.
    this.pages = new Pages(this.list, ({ offset }) => this.read(offset), { size: PAGE_SIZE })
  }

  async load(neighbours: Neighbours): Promise<void> {
    this.neighbours = neighbours
    await this.renew()
  }

  /**
   * Asks first, and leaves everything as it is when the answer is no. Afterwards the list is read
   * again from its start instead of dropping one row, since the offsets of all later tickets have
   * moved by one.
   */
  private async remove({ id, code }: Segnalazione): Promise<void> {
    if (!(await showConfirmMessage(this.app, `Eliminare la segnalazione n. ${code} con la sua immagine?`)))
      return
    // Checked again right before the removal, because the question may have stayed open for a
    // while.
    checkReader(this.app)
    await askForOwner(this.app.application, { op: 'removeticket', id })
    await this.renew()
  }

  private async renew(): Promise<void> {
    // Must be awaited before the title is chosen: the length of the list tells whether there are
    // tickets only once the first page is in.
    await this.pages.begin()
    const { lblSegnalazioni } = this.cntPage.hdrSegnalazioni
    lblSegnalazioni.innerText = this.list.length > 0 ? 'Segnalazioni' : 'Nessuna segnalazione'
  }

  private async read(offset: number): Promise<Collection<Segnalazione>> {
    checkReader(this.app)
    const found = await askForOwner(this.app.application, { op: 'gettickets', offset })
    // JSON has no dates, so the creation date arrives as a text. The type says so, and the loop
    // below makes a Date of it before the ticket is built, because the rows format it as one.
    const tickets = JSON.parse(String(found)) as (Partial<Segnalazione> & { creationdate: string })[]
    const shown = new Collection<Segnalazione>(this.app, Segnalazione)
    for (const ticket of tickets)
      shown.add(new Segnalazione(this.app, { ...ticket, creationdate: new Date(ticket.creationdate) }))
    return shown
  }
}
