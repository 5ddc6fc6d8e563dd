// The design of an order's summary.

import {
  box,
  button,
  content,
  header,
  image,
  item,
  label,
  list,
  navBar,
  page,
  text,
  title,
} from '../../../../runtime'
import { CARICAMENTO } from '../../shared/messages'
import { amounts, band, detailRow } from '../parts'
import { note, work } from './work'

/**
 * Lays out the summary without any logic; the screen class fills it by the names of these keys, so
 * renaming one means changing that class too. Parts that depend on the order start hidden or are
 * switched while it is shown. The shop heading and the product item are templates, repeated for
 * each group and row. The shop's work area stands above the products and has its own places for
 * the notes, while those further down serve the customer. Invoice data and the shop's message keep
 * their line breaks through "pre-line", and texts marked "polite" are announced by screen readers
 * when they change.
 */
export const design = {
  page: page({
    children: {
      header: header({
        children: {
          navbar: navBar({ backButtonText: '<', noBorderBottom: true, children: { title: title({}) } }),
        },
      }),
      content: content({
        children: {
          cntTop: box({
            className: 'text-center p-3',
            children: {
              lblTitle: text({ type: 'h1', textColor: 'primary' }),
              imgApp: image({ width: 120, visible: false, alt: '' }),
              thanks: text({ className: 'd-block', text: 'Grazie per aver ordinato da ' }),
              txtNomeApp: text({ type: 'h4' }),
              txtRow2: text({ type: 'p' }),
            },
          }),
          txtNumOrdine: text({ type: 'h4', className: 'text-center', visible: false }),
          cntStatoOrdine: box({
            className: 'text-center px-3 pb-3',
            visible: false,
            children: {
              txtStato: text({ className: 'd-block font-weight-semibold', live: 'polite' }),
              cntMsgRifiutata: box({
                className: 'text-left pt-3',
                visible: false,
                children: {
                  lblMsgEsercente: text({
                    className: 'd-block font-weight-bold',
                    text: "Messaggio dell'esercente:",
                  }),
                  txtMsgEsercente: text({ style: { whiteSpace: 'pre-line' } }),
                },
              }),
            },
          }),
          lavoro: work(),
          txtInArrivo: text({
            className: 'd-block text-center quiet p-3',
            live: 'polite',
            text: CARICAMENTO.t,
            visible: false,
          }),
          lstProdotti: list({
            children: {
              hdrNegozio: band(''),
              tplProdotto: item({
                detail: 'none',
                wrapText: true,
                children: {
                  label: label({
                    children: {
                      txtNomeProdotto: text({ type: 'span', className: 'font-weight-semibold' }),
                      txtLista: text({ className: 'd-block font-13 quiet' }),
                    },
                  }),
                  lblPrezzoProdotto: text({ style: { whiteSpace: 'nowrap' } }),
                },
              }),
            },
          }),
          Consegna: box({
            children: {
              heading: band('Dettaglio consegna'),
              lstConsegna: list({
                children: {
                  TipoConsegna: detailRow('vyk-camion', 'Tipo consegna'),
                  Indirizzo: detailRow('vyk-pin-mappa', 'Indirizzo'),
                  DataConsegna: detailRow('vyk-calendario-foglio', 'Data'),
                  FasciaOraria: detailRow('vyk-orologio1', 'Fascia oraria'),
                  MetodoPagamento: detailRow('vyk-portafoglio', 'Metodo pagamento'),
                },
              }),
            },
          }),
          Nota: note(),
          NotaAltriProdotti: note(),
          Altro: box({
            className: 'pt-3',
            children: {
              heading: band('ALTRO'),
              Regalo: detailRow('vyk-regalo', 'Regalo'),
              MessaggioRegalo: detailRow('vyk-email', 'Messaggio regalo'),
            },
          }),
          Premio: box({
            className: 'pt-3',
            children: {
              heading: band('PREMIO'),
              txtSaldoPunti: text({ className: 'd-block p-3', visible: false }),
              Scelto: detailRow('vyk-regalo', 'Premio'),
            },
          }),
          Fattura: box({
            className: 'pt-3',
            children: {
              heading: band('DATI DI FATTURAZIONE'),
              dati: text({ className: 'd-block p-3', style: { whiteSpace: 'pre-line' } }),
            },
          }),
          Totale: amounts(),
          cntClose: box({
            className: 'p-3',
            children: {
              btnClose: button({ label: 'Ok', className: 'button-highlight', block: true, round: true }),
            },
          }),
        },
      }),
    },
  }),
}
