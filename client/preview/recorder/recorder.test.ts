/*
 * Notes steps by hand, without an app, and shows that taking back a check spares those from before
 * the last action.
 */
import { expect, test } from 'vitest'
import { Recorder } from './recorder'
import type { Step, Thing } from './walk'

test('what is checked once more later in the walk was also checked before', () => {
  const recorder = new Recorder(() => undefined)
  const total: Thing = { place: 'total', kind: 'element', text: '' }
  const check = (value: string): Step => ({ do: 'check', on: total, property: 'innerText', value })
  const add: Step = { do: 'tap', on: { place: 'add', kind: 'button', text: 'Aggiungi' } }
  recorder.note(check('5,00'))
  recorder.note(add)
  expect(recorder.dropChecks(total)).toBe(false)
  recorder.note(check('10,00'))
  // The tap at index 1 is the last step that isn't a check, so only the check at 2 goes.
  expect(recorder.dropChecks(total)).toBe(true)
  expect(recorder.steps).toEqual([check('5,00'), add])
})
