// A field for searching.

import { box, searchbar } from '../../../runtime'

/**
 * The bar is the child `field`; the box around it carries the class.
 */
export const searchField = (placeholder: string, showCancel = false) =>
  box({
    className: 'search-field',
    children: { field: searchbar({ placeholder, showCancel, cancelText: 'Annulla' }) },
  })
