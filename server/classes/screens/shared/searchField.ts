// A field to search with.

import { icon, item, plainInput } from '../../../runtime'

/**
 * The placeholder is also the title, because this field has no caption of its own.
 */
export const searchField = (placeholder: string) =>
  item({
    className: 'input-stacked search-field',
    children: {
      icon: icon({ icon: 'search' }),
      field: plainInput({ type: 'search', placeholder, title: placeholder }),
    },
  })
