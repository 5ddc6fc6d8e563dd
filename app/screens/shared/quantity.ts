// Buttons for choosing a quantity.

import { box, button, text } from '../../../runtime'

/**
 * The buttons do nothing by themselves: the screen handles the taps and writes the number into
 * `Qta`, which starts without text. `className` replaces only the padding at the sides.
 */
export const quantityButtons = (className = 'px-3') =>
  box({
    className: `quantity d-flex align-items-center py-2 ${className}`,
    children: {
      label: text({ type: 'p', text: 'Seleziona la quantità:', className: 'm-0 mr-auto' }),
      btnSottrai: button({ icon: 'remove', round: true, size: 'small', title: 'Uno in meno' }),
      Qta: text({ type: 'p', className: 'm-0 px-3', live: 'polite' }),
      btnAggiungi: button({ icon: 'add', round: true, size: 'small', title: 'Uno in più' }),
    },
  })
