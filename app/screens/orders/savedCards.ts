// The customer's stored cards. He can pay with one of them, enter a new one, or delete one.

import { button, content, DataMap, icon, item, label, list, page, screenOf, text } from '../../../runtime'
import type { DataRow } from '../../../runtime'
import { Utente } from '../../data/accounts/utente'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { untilDone } from '../../session/untilDone'
import { ATTENDI, CARICAMENTO, showMessage } from '../shared/messages'
import { whileSaving } from '../shared/waits'
import { topBar } from '../shared/topBar'
import type { NewCard } from './card'

/**
 * Lists the customer's stored cards and passes the one he picks on to the checkout. Building the
 * screen binds a data map to the row template, and loading fills that map from the cloud. A
 * deletion loads the list again, so that it shows what is really stored, while a payment leaves
 * the screen with the card's key. Taps on rows and buttons run through one shared Actions object.
 */
const NESSUNA = 'Nessuna carta di credito disponibile'
/**
 * The names must match those in the links of onBuild and in the rows that load adds, as they are
 * plain strings that the compiler doesn't compare.
 */
const COLUMNS = ['Codice', 'Descrizione', 'ExpDate', 'Colore'].map((name) => ({ name, type: 'vc' }))
const SCELTA = "Seleziona la carta di credito per completare l'acquisto"

/**
 * The row for a new card and the one for an empty list stand beside the template in the same list.
 * The latter starts hidden, since only a finished load can tell that there are no cards.
 */
export class BckCarteDiCredito extends screenOf('BckCarteDiCredito', {
  page: page({
    children: {
      header: topBar('Le mie carte di credito'),
      content: content({
        children: {
          subtitle: text({ type: 'p', className: 'px-3', text: SCELTA }),
          lstItem: list({
            children: {
              template: item({
                detail: 'none',
                children: {
                  label: label({}),
                  txtExpDate: text({ type: 'span' }),
                  btnDelete: button({ icon: 'vyk-cestino', title: 'Elimina', clear: true, size: 'small' }),
                },
              }),
              itmAddCard: item({
                type: 'button',
                detail: 'none',
                children: {
                  icon: icon({ icon: 'add' }),
                  label: label({ text: 'Inserisci una nuova carta' }),
                },
              }),
              itmNoData: item({ visible: false, children: { label: label({ text: NESSUNA }) } }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private readonly actions = new Actions(this.app)
  /**
   * Set in onBuild, which has to run before load uses it.
   */
  private carte!: DataMap

  override onBuild(): void {
    const { template, itmAddCard } = this.page.content.lstItem
    const carte = this.addPart(new DataMap(this, { name: 'dmOptMenu', schema: { p: COLUMNS } }))
    this.carte = carte
    carte.onBind = () => {
      carte.template = template
      carte.linkElementToColumn('Descrizione', template.label)
      // This column holds a class name and no text. It colours the label of the card in use.
      carte.linkElementToColumn('Colore', template.label, 'className')
      carte.linkElementToColumn('ExpDate', template.txtExpDate)
    }
    carte.onRowComposition = (row: DataRow, element: typeof template) => {
      // The key is linked to no element. The handlers of each row keep it for themselves, so a tap
      // acts on the card of its own row.
      const id = String(row.getColumn('Codice'))
      element.onClick = () => this.actions.run(() => this.pay(id))
      element.btnDelete.onClick = () => this.actions.run(() => this.forget(id))
    }
    itmAddCard.onClick = () => this.actions.open('CartaDiCredito')
  }

  override async onLoad(): Promise<void> {
    await this.actions.fill(this.page.content, () => this.load(), CARICAMENTO)
  }

  /**
   * Runs when the screen opens and again after each deletion. If the cloud refuses, the message is
   * shown and the rows stay as they were, because they are cleared only after that check.
   */
  private async load(): Promise<void> {
    const { EsitoBool, Testo, carte } = await Utente.carteSalvate(this.app)
    if (!EsitoBool) return showMessage(this.app, Testo)
    // Without this, a second load would append the remaining cards to the old rows.
    this.carte.clear()
    // A card ending in 4242 that expires in month 3 of 2027 reads "****-****-****-4242" and
    // "3/2027". The month gets no leading zero.
    for (const { id, card, inUso } of carte)
      this.carte.add({
        Codice: id,
        Descrizione: `****-****-****-${card.last4}`,
        ExpDate: `${card.exp_month}/${card.exp_year}`,
        Colore: inUso ? 'text-primary' : '',
      })
    // Set in both directions, so that the text appears once the last card is deleted.
    this.page.content.lstItem.itmNoData.visible = carte.length === 0
  }

  /** Pays with this card, which becomes the customer's usual one. */
  private async pay(paymentMethodId: string): Promise<void> {
    const { app } = this
    const { EsitoBool, Testo } = await whileSaving(app, ATTENDI, () =>
      untilDone(app, () => Utente.setCartaCredito(app, paymentMethodId)),
    )
    // After a refusal the customer stays here and can pick another card. The checkout hears
    // nothing of it.
    if (!EsitoBool) return showMessage(app, Testo)
    // Whoever has left the screen doesn't want to pay now, or he chooses anew.
    if (!this.isOpen) return
    // The checkout gets the key together with the confirmation. The type check makes sure that
    // this has the same form as what the screen for a new card hands over.
    Main.leave(app, 'BckCarteDiCredito', 'Carrello', { confermata: true, paymentMethodId } satisfies NewCard)
  }

  /**
   * The row isn't removed by hand. Only a success loads the list again, and after a failure the
   * card is still there below the message.
   */
  private async forget(id: string): Promise<void> {
    const { EsitoBool, Testo } = await whileSaving(this.app, ATTENDI, () =>
      untilDone(this.app, () => Utente.eliminaCarta(this.app, id)),
    )
    if (EsitoBool) await this.load()
    else await showMessage(this.app, Testo)
  }
}
