import { text } from '../../../runtime'

/** Stands where a list of shops or products would begin. */
export const nothingHere = (words: { readonly text?: string } = {}) =>
  text({ type: 'h6', alignment: 'center', className: 'p-4', visible: false, ...words })
