// What testers have told, for whoever runs the server. Only here can tickets of a server for users be read and removed.

import { Collection } from '../../documents/collection'
import { documentClass } from '../../documents/documentClass'
import { defineSchema } from '../../documents/documentSchema'
import type { Session } from '../../session/session'
import { translatorOf } from '../../session/translation'
import { box, button, link, screenOf, span } from '../../view/design'
import { askForOwner } from '../tickets'
import { cell } from './look'
import { checkReader } from './records.cloud'
import { rowsOn } from './rows'

/** As many as the cloud gives at a time. */
const PAGE_SIZE = 10

/**
 * One ticket as a row shows it. readOn spreads each entry of the cloud's answer into the
 * constructor, so these names must match the keys of that answer.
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

/**
 * Lists tickets page by page. load keeps the callbacks and calls renew, which starts an empty
 * collection and has readOn fill it. The list calls readOn again through onNextPage, and removing
 * a ticket leads back to renew.
 */
export class TicketList extends screenOf('NorbexLibrary.TicketList', {
  cntPage: box({
    className: 'trace',
    children: {
      hdrSegnalazioni: box({
        className: 'trace-bar',
        children: { btnElenco: button({ text: '‹ Elenco' }), lblSegnalazioni: cell('Segnalazioni') },
      }),
      cntContainer: box({
        className: 'trace-rows',
        children: {
          tplSegnalazione: box({
            className: 'trace-row',
            children: {
              cntTesto: box({
                className: 'trace-rest',
                children: { txtAutore: span({ className: 'trace-more' }), txtTesto: cell() },
              }),
              lnkImmagine: link({ text: 'Immagine', target: '_blank' }),
              btnTraccia: button({ text: 'Che cosa è successo' }),
              btnElimina: button({ text: 'Elimina' }),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * Set by load once the screen is built, so onBuild may use it only inside handlers that run
   * later.
   */
  private neighbours!: Neighbours
  private list!: Collection<Segnalazione>
  /**
   * True once the cloud has given a page that isn't full; renew resets it.
   */
  private isComplete = false

  static async load(session: Session, neighbours: Neighbours): Promise<void> {
    await TicketList.show(session)?.load(neighbours)
  }

  override onBuild(): void {
    const { hdrSegnalazioni, cntContainer } = this.cntPage
    hdrSegnalazioni.btnElenco.onClick = async () => {
      await this.close()
      await this.neighbours.goBack()
    }
    this.list = rowsOn(this, Segnalazione, cntContainer.tplSegnalazione, (ticket, row) => {
      const { code, authorname, creationdate, buildname, description, screenshot, trace } = ticket
      // Ticket 12 by Anna from build B gives "12. Anna · date and time · B"; without a build name
      // the last part and its dot are left out.
      row.cntTesto.txtAutore.innerText = [
        `${code}. ${authorname}`,
        this.app.locale.moment(creationdate).format('L LT'),
        ...(buildname ? [buildname] : []),
      ].join(' · ')
      row.cntTesto.txtTesto.innerText = description ?? ''
      row.lnkImmagine.visible = Boolean(screenshot)
      row.lnkImmagine.href = screenshot ?? ''
      row.btnTraccia.visible = Boolean(trace)
      row.btnTraccia.onClick = async () => {
        await this.close()
        await this.neighbours.openTrace(trace!)
      }
      row.btnElimina.onClick = () => this.remove(ticket)
    })
    // The list only asks for further rows while it hides some.
    this.list.pageSize = PAGE_SIZE / 2
    // With 5 rows to a page of the list and 10 tickets to an answer, a full first answer leaves
    // rows hidden, so the list goes on asking.
    this.list.onNextPage = () => this.readOn()
  }

  async load(neighbours: Neighbours): Promise<void> {
    this.neighbours = neighbours
    await this.renew()
  }

  private async remove({ id, code }: Segnalazione): Promise<void> {
    const say = translatorOf(this.app)
    const answer = await this.app.popup({
      type: 'alert',
      message: say({ t: 'Eliminare la segnalazione n. @code con la sua immagine?' }, { code }),
      buttons: [say({ t: 'Annulla' }), 'Ok'],
    })
    // The answer is the index of the button: 0 is Annulla, 1 is Ok.
    if (answer !== 1) return
    checkReader(this.app)
    await askForOwner(this.app.application, { op: 'removeticket', id })
    // The rows still count the removed ticket, so their number no longer fits as an offset.
    // Reading starts again from the first page.
    await this.renew()
  }

  private async renew(): Promise<void> {
    // A fresh collection also brings the offset in readOn back to 0, as that is taken from its
    // length.
    this.list.collection = new Collection<Segnalazione>(this.app, Segnalazione)
    this.isComplete = false
    await this.readOn()
    const title = { t: this.list.length > 0 ? 'Segnalazioni' : 'Nessuna segnalazione' }
    this.cntPage.hdrSegnalazioni.lblSegnalazioni.innerText = translatorOf(this.app)(title)
  }

  private async readOn(): Promise<void> {
    if (this.isComplete) return
    checkReader(this.app)
    const { collection: shown } = this.list
    // With 23 tickets the calls send the offsets 0, 10 and 20, and the last answer brings 3, which
    // ends the reading. With exactly 20, a third call brings none and ends it.
    const found = await askForOwner(this.app.application, { op: 'gettickets', offset: shown.length })
    const tickets = JSON.parse(String(found)) as (Partial<Segnalazione> & { creationdate: string })[]
    this.isComplete = tickets.length < PAGE_SIZE
    // JSON has no dates: the text is made a Date before the row formats it.
    for (const ticket of tickets)
      shown.add(new Segnalazione(this.app, { ...ticket, creationdate: new Date(ticket.creationdate) }))
  }
}
