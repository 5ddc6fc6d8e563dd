// The design of the checkout.

import {
  box,
  button,
  cardHandler,
  content,
  dateTime,
  footer,
  icon,
  item,
  label,
  list,
  page,
  text,
} from '../../../../runtime'
import { amounts, band, detailRow } from '../parts'
import { extras } from './extras'
import { topBar } from '../../shared/topBar'

/**
 * `screenOf` builds the checkout from this tree, and the keys become the paths by which the code
 * reaches the elements, such as `page.content.Consegna.lstConsegna`. Renaming or moving a key
 * therefore means changing `checkout.ts`, `choices.ts` or `extras.ts` too. `tplProdotto` is the
 * template for a line of the cart, which `showLine` completes. Several texts are just a start:
 * `showCheckout` writes the shop's name into `negozio` and puts the price behind the label of the
 * order button. `stripeHandler` stands beside the content and gets its key in `onBuild`. The part
 * `Extra` is designed in `extras.ts`, next to the class that serves it.
 */
export const design = {
  page: page({
    className: 'checkout',
    children: {
      header: topBar('Carrello'),
      footer: footer({
        children: {
          container: box({
            className: 'p-3',
            children: {
              btnInviaOrdine: button({
                label: 'Invia ordine',
                className: 'button-highlight',
                block: true,
                round: true,
              }),
            },
          }),
        },
      }),
      content: content({
        children: {
          Prodotti: box({
            children: {
              negozio: band(''),
              lstProdotti: list({
                children: {
                  tplProdotto: item({
                    className: 'cart-line',
                    detail: 'none',
                    wrapText: true,
                    children: {
                      label: label({
                        children: {
                          txtNomeProdotto: text({ type: 'span', className: 'd-block font-weight-semibold' }),
                          txtLista: text({ className: 'd-block font-13 quiet' }),
                        },
                      }),
                      right: box({
                        className: 'd-flex flex-column align-items-end',
                        children: {
                          price: box({
                            className: 'd-flex align-items-center',
                            children: {
                              lblPrezzoProdotto: text({ type: 'span' }),
                              btnEliminaProdotto: button({
                                icon: 'vyk-cestino',
                                size: 'small',
                                color: 'danger',
                                round: true,
                                title: 'Elimina',
                              }),
                            },
                          }),
                          cntBtnQuantita: box({
                            className: 'd-flex align-items-center',
                            children: {
                              btnSottrai: button({
                                icon: 'remove',
                                round: true,
                                size: 'small',
                                title: 'Uno in meno',
                              }),
                              Qta: text({ type: 'p', className: 'm-0 px-2', live: 'polite' }),
                              btnAggiungi: button({
                                icon: 'add',
                                round: true,
                                size: 'small',
                                title: 'Uno in più',
                              }),
                            },
                          }),
                        },
                      }),
                    },
                  }),
                },
              }),
              // It comes and goes while the customer changes quantities, and must not move the lines.
              ordineMinimo: text({ textColor: 'danger', className: 'd-block p-3', visible: false }),
              btnAggiungiProdotto: button({
                label: 'Aggiungi prodotto',
                clear: true,
                size: 'small',
                className: 'd-block mx-auto',
              }),
            },
          }),
          Consegna: box({
            children: {
              heading: band('Dettaglio ordine'),
              lstConsegna: list({
                children: {
                  TipoConsegna: detailRow('vyk-camion', 'Tipo ordine', 'Seleziona il tipo di consegna'),
                  Indirizzo: detailRow('vyk-pin-mappa', 'Indirizzo', 'Nessun indirizzo inserito'),
                  DataConsegna: item({
                    detail: 'none',
                    wrapText: true,
                    children: {
                      icon: icon({ icon: 'vyk-calendario-foglio' }),
                      label: label({
                        children: {
                          titolo: text({
                            type: 'span',
                            className: 'font-13 font-weight-semibold',
                            text: 'Data',
                          }),
                          fldDateConsegna: dateTime({
                            title: 'Data',
                            placeholder: 'gg/mm/aaaa',
                            displayFormat: 'DD/MM/YYYY',
                            pickerFormat: 'DD/MM/YYYY',
                            cancelText: 'Annulla',
                            doneText: 'Ok',
                          }),
                        },
                      }),
                    },
                  }),
                  FasciaOraria: detailRow('vyk-orologio1', 'Fascia oraria', "Seleziona l'orario"),
                  MetodoPagamento: detailRow('vyk-portafoglio', 'Metodo pagamento', 'Seleziona il pagamento'),
                },
              }),
            },
          }),
          Extra: extras(),
          Totale: amounts(),
        },
      }),
      stripeHandler: cardHandler(),
    },
  }),
}
