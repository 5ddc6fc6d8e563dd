/*
 * Shows the widgets that lean on services outside: card fields, a pay button and a map. The screen
 * is design only, so 'Conferma' stays disabled whatever is typed.
 */
import { button, cardInput, item, label, list, map, payButton, screenOf, text } from '../../runtime'
import { TOWN } from '../../tools/standIns/maps/streets'
import { samplePage } from './sample'

/**
 * `rows` sets how many lines the card field is spread over. Three are allowed by the type, but the
 * page shows one and two.
 */
const card = (rows: 1 | 2 | 3) =>
  item({
    children: { label: label({ children: { card: cardInput({ apiKey: 'pk_test_gallery', rows }) } }) },
  })

/**
 * The amount is in cents, as Stripe counts euros: 2500 means 25,00 €. '&text' and `text` are two
 * separate options of the pay button.
 */
export class Services extends screenOf('Services', {
  page: samplePage('Carte e mappe', {
    cards: list({ noLines: true, children: { one: card(1), two: card(2) } }),
    wrong: cardInput({ apiKey: 'pk_test_gallery', errorText: 'Il numero della carta non è valido.' }),
    confirm: button({ label: 'Conferma', block: true, disabled: true }),
    gift: payButton({
      key: 'pk_test_gallery',
      className: 'button button-default button-block',
      title: 'Buono regalo',
      '&text': { t: 'Vale un anno, in tutti i negozi della città.' },
      amount: 2500,
      currency: 'EUR',
      text: 'Regala una cena',
    }),
    title: text({ type: 'h4', text: 'Dove consegniamo?' }),
    map: map({ center: TOWN.centre, zoom: 16, marker: true, style: { height: '260px' } }),
  }),
}) {}
