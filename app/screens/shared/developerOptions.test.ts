// The hidden options for testers.

import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PopupOptions } from '../../../common/popups'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { setNorbexParameters } from '../../library/parametri'
import { popupDevOpt } from './developerOptions'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ services: { DEV_OPTIONS_PASSWORD: 'Sesamo' } })
})
afterAll(() => cloud.close())

test('seven taps and the password of the cloud open the options', async () => {
  const { phone } = await cloud.connect()
  // The taps are counted in these parameters. Without them `popupDevOpt` gives undefined at once.
  setNorbexParameters(phone, 'Town', '1')
  let password = 'wrong'
  let shown: unknown[] = []
  // One answer serves both questions: button 1 confirms, `pwd` is read by the first and `value` by
  // the second.
  const answers = (options: PopupOptions): unknown => {
    if (options.type === 'toast') shown.push(options.message)
    if (options.type === 'alert') shown.push(options.inputs?.map(({ id }) => id) ?? options.message)
    return { button: 1, pwd: password, value: 't' }
  }
  Object.assign(phone, { popup: (options: PopupOptions) => Promise.resolve(answers(options)) })
  const tapAll = async (): Promise<unknown> => {
    shown = []
    for (let tap = 1; tap < 7; tap++) expect(await popupDevOpt(phone, '', true)).toBeUndefined()
    return popupDevOpt(phone, '', true)
  }
  // The hints come at taps 4, 5 and 6, since 7 - 4 = 3 and so on. The seventh sets the counter to
  // 7 % 7 = 0, so the second round shows the same three again.
  const hints = [3, 2, 1].map((num) => expect.stringContaining(`solo ${num} click`) as string)
  expect([await tapAll(), shown]).toEqual([undefined, [...hints, ['pwd'], 'Password non corretta']])
  // The blanks reach `Utente.apreOpzioni` untrimmed, and the password must be accepted all the
  // same.
  password = ' Sesamo '
  expect([await tapAll(), shown]).toEqual(['betatester', [...hints, ['pwd'], ['t', 'f']]])
})
