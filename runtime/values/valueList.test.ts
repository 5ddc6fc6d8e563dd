/*
 * Checks value lists by what they answer: items found by value, the order of items, translation
 * for a reader, and a member that is a record of names. The lists are the application's own, so an
 * expectation depends on their members as well as on valueList.ts.
 */
import { expect, test } from 'vitest'
import { Application } from '../application/application'
import { analyticsLists } from './analytics'
import { vlMessage, vlRuolo, vlStatoOrdine, vlTipoConsegna } from '../../app/valueLists/app'
import { vlSendGridStatusCode } from '../../app/valueLists/makerLibrary'

test('a stored value gives its item, and only in its own type', () => {
  expect(vlStatoOrdine.decodeValue('A')).toEqual({
    n: 'Pren. Accettata',
    v: 'A',
    on: 'PrenotazioneAccettata',
    d: '#64a338',
  })
  expect(vlTipoConsegna.getText(vlTipoConsegna.Asporto)).toBe('Ritiro al negozio (take away)')
  expect(vlTipoConsegna.decodeValue('2')).toBeUndefined()
  expect(vlSendGridStatusCode.getText('400')).toBe('BadRequest')
  expect(vlSendGridStatusCode.getText('502')).toBe('')
  // The items keep the order of the members, so 5 stays before 3. Sorting by value would fail
  // here.
  expect(vlRuolo.getValues().map(({ v }) => v)).toEqual([1, 2, 5, 3, 4])
})

test('two readers see the same list in their own languages', () => {
  const application = new Application({ offline: false })
  const { languages } = application.i18m
  languages.set('en', new Map([['0tzy4L6pFnuElirZpRcscQ==&value', 'Something went wrong']]))
  languages.set('de', new Map([['0tzy4L6pFnuElirZpRcscQ==&text', 'Fehler']]))
  const english = { application, langCode: 'en' }
  const german = { application, langCode: 'de' }
  expect(vlMessage.getValue('ErroreInatteso', english)).toBe('Something went wrong')
  // The lookup compares translated values, so the English sentence finds the item. English has no
  // entry for its text, so the default text comes back.
  expect(vlMessage.getText('Something went wrong', english)).toBe('Errore Inatteso')
  expect(vlMessage.getText(vlMessage.ErroreInatteso, german)).toBe('Fehler')
  expect(vlMessage.getText(vlMessage.ErroreInatteso)).toBe('Errore Inatteso')
})

test('a value that groups names is shown as a text', () => {
  expect(analyticsLists.exceptions.groupBy.type).toBe('type')
  expect(analyticsLists.syncErrors.getValues()[1]!.v).toBe('{all:"all",diff:"diff",complete:"complete"}')
})
