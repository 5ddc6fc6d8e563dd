import { expect, test } from 'vitest'
import { described } from './markup'

test('what a cart describes reads in a mail as it does on the screen, and stays text', () => {
  expect(described('2 copie &amp; 1 foto &lt;10x15&gt;<br>Salsa: Pane & olio <img src=x>')).toBe(
    '2 copie &amp; 1 foto &lt;10x15&gt;<br>Salsa: Pane &amp; olio &lt;img src=x&gt;',
  )
})
