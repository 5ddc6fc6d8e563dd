/*
 * Sets out button variants on one gallery page: colours, shapes, sizes, icon positions, block and
 * floating forms. It is purely declarative: the options go through samplePage into screenOf, and
 * the empty class body attaches no handlers.
 */
import { COLOURS } from '../../common/widgetTable'
import { box, button, screenOf } from '../../runtime'
import { samplePage } from './sample'

/**
 * Each entry of COLOURS serves as key, label and color at once, so a colour added there adds a
 * button here; a repeated one would give a single button, because Object.fromEntries keeps the
 * last value per key.
 */
export class Buttons extends screenOf('Buttons', {
  page: samplePage('Pulsanti', {
    colours: box({
      children: Object.fromEntries(COLOURS.map((color) => [color, button({ label: color, color })])),
    }),
    kinds: box({
      children: {
        outline: button({ label: 'Outline', outline: true }),
        danger: button({ label: 'Danger', outline: true, color: 'danger' }),
        clear: button({ label: 'Clear', clear: true }),
        small: button({ label: 'Small', size: 'small' }),
        large: button({ label: 'Large', size: 'large' }),
        round: button({ label: 'Round', round: true }),
        off: button({ label: 'Spento', disabled: true }),
      },
    }),
    icons: box({
      children: {
        left: button({ label: 'Icona', icon: 'star' }),
        right: button({ label: 'Destra', icon: 'arrow-forward', iconPosition: 'right' }),
        only: button({ icon: 'heart', title: 'Preferito' }),
        round: button({ icon: 'vyk-cestino', round: true, size: 'small', color: 'danger', title: 'Elimina' }),
      },
    }),
    block: button({ label: 'Block', block: true }),
    order: button({ label: 'Invia ordine', block: true, round: true, className: 'button-highlight' }),
    float: button({
      icon: 'add',
      title: 'Aggiungi',
      fab: 'bottom',
      fabAlignment: 'right',
      color: 'primary',
    }),
  }),
}) {}
