// How the lists of the trace viewer look.

import { text } from '../../../runtime'

export const ROW = 'd-flex bg-color-white mb-2 rounded align-items-center p-3'
export const HEAD = { className: ROW, style: { fontWeight: '600', flexWrap: 'wrap', gap: '12px' } } as const
/**
 * Neither grows nor shrinks, so the times line up.
 */
export const TIME = { style: { flex: '0 0 72px' } } as const
/**
 * Starts at 20% and `REST` at 45%; they share spare width one to three.
 */
export const NAME = { style: { flex: '1 1 20%', overflowWrap: 'anywhere', paddingRight: '8px' } } as const
export const REST = { style: { flex: '3 1 45%', overflowWrap: 'anywhere' } } as const
export const FIELD = {
  padding: '6px 10px',
  border: '1px solid #bbb',
  borderRadius: '6px',
  background: '#fff',
}
export const PAGE = { width: '100%', height: '100vh', display: 'flex', flexDirection: 'column' } as const
/**
 * From a base of zero it fills what is left of the column in `PAGE`, and scrolls within it.
 */
export const ROWS = { flex: '1 1 0', overflowY: 'auto' } as const
export const ALARM = '#b3261e'
/**
 * Without a title the key `text` is left out.
 */
export const cell = (title?: string) => text({ type: 'span', ...(title !== undefined && { text: title }) })
