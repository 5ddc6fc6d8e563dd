/*
 * Checks that markup from a cart is escaped exactly once for mails, and that stored quantities of
 * options are worded for the reader.
 */
import { expect, test } from 'vitest'
import { describeOptions } from '../data/catalogue/productPrice'
import { inItalian } from '../library/translation'
import { english } from '../texts/english'
import { described, detailsOf } from './markup'

test('what a cart describes reads in a mail as it does on the screen, and stays text', () => {
  expect(described('2 copie &amp; 1 foto &lt;10x15&gt;<br>Salsa: Pane & olio <img src=x>')).toBe(
    '2 copie &amp; 1 foto &lt;10x15&gt;<br>Salsa: Pane &amp; olio &lt;img src=x&gt;',
  )
})

test('each reads in his own language how often an option was chosen', () => {
  const scelte = [{ DescCategoria: 'Extra', Nome: 'Grana', Prezzo: 1.5, Quantita: 2 }]
  const line = { DescOpzioni: describeOptions(scelte, true), DescBreveProdotto: null }
  // Swaps the Italian pattern for its English entry before the number is filled in. The price
  // isn't translated: 2 times 1.5 is €3,00 in both.
  const inEnglish: typeof inItalian = ({ t }, values) => inItalian({ t: english[t]! }, values)
  expect([inItalian, inEnglish].map((translate) => detailsOf(line, translate))).toEqual([
    'Extra: Grana (qt.2) - €3,00',
    'Extra: Grana (×2) - €3,00',
  ])
})
