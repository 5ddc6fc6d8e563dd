// The town's offers.

import { box, content, page, screenOf, text } from '../../../runtime'
import type { Collection } from '../../../runtime'
import { formatData } from '../../library/dates'
import { loadCurrent } from '../../data/promotions/current'
import { VOfferta } from '../../data/promotions/offerta'
import { Actions } from '../shared/actions'
import { emptyState, fillList } from '../shared/emptyState'
import { showPicture } from '../shared/pictures'
import { listOn } from '../shared/rows'
import { topBar } from '../shared/topBar'

const CARICAMENTO = { t: 'Caricamento offerte in corso..' }

/**
 * A card here has neither an onClick nor the pointer cursor that the news have. An offer has no
 * page of its own, so its card must show all that a customer gets to read.
 */
export class OfferteLista extends screenOf('OfferteLista', {
  page: page({
    className: 'in-columns',
    children: {
      header: topBar('Offerte'),
      content: content({
        padding: 'padding',
        className: 'cards',
        children: {
          tplOfferta: box({
            className: 'content-card',
            children: {
              image: box({ className: 'picture' }),
              cntTesti: box({
                children: {
                  txtTitolo: text({ type: 'h6', className: 'font-weight-bold' }),
                  cntRow1: box({
                    className: 'd-flex justify-content-between',
                    children: {
                      txtDesc: text({ type: 'p', className: 'text-truncate' }),
                      txtData: text({ type: 'p', className: 'text-nowrap pl-2' }),
                    },
                  }),
                },
              }),
            },
          }),
          cntNoOfferte: emptyState("In questa pagina potrai visualizzare le offerte dell'app."),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  /**
   * Empty until onBuild has run. onLoad passes it on to fillList, so it relies on that order.
   */
  private offerte!: Collection<VOfferta>

  override onBuild(): void {
    // Fills one card from one offer, whose picture, title and description may each be missing.
    this.offerte = listOn(this, VOfferta, this.page.content.tplOfferta, (offerta, { image, cntTesti }) => {
      showPicture(image, this.app, 'Offerta', offerta.Immagine)
      // The box disappears for an offer without a picture, whether the name is null or empty.
      image.visible = Boolean(offerta.Immagine)
      cntTesti.txtTitolo.innerText = offerta.Titolo ?? ''
      cntTesti.cntRow1.txtDesc.innerText = offerta.Descrizione ?? ''
      // The day on which the offer starts, as day and month in the app's language. The year is
      // left out, and the column's text-nowrap keeps the date on one line while a long description
      // beside it is cut.
      cntTesti.cntRow1.txtData.innerText = formatData(offerta.DataInizio!, 'DD MMM', this.app.langCode)
    })
  }

  override async onLoad(): Promise<void> {
    const list = { rows: this.offerte, empty: this.page.content.cntNoOfferte }
    // The empty object sets no further condition, so what counts as current is decided by
    // loadCurrent alone.
    const load = (): Promise<void> =>
      fillList(this.app, list, (page) => loadCurrent(this.app, VOfferta, {}, page))
    await this.actions.fill(this.page.content, load, CARICAMENTO)
  }
}
