// Lets the phone be felt: a choice, a knock, a success.

import { registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import type { AdapterOf } from './adapter'

/** Its package belongs to shell/package.json. */
const Haptics = registerPlugin<Record<string, (options?: object) => Promise<void>>>('Haptics')

type Feeling = readonly [operation: string, options?: object]

const TICK: readonly Feeling[] = [['selectionStart'], ['selectionChanged'], ['selectionEnd']]
const KNOCK: readonly Feeling[] = [['impact', { style: 'LIGHT' }]]

/** By their type and style. Those for Android alone are felt as a tick or a light knock on all phones. */
const FEELINGS: ReadonlyMap<string, readonly Feeling[]> = new Map([
  ['selection', TICK],
  ['gestureSelection start', TICK.slice(0, 1)],
  ['gestureSelection changed', TICK.slice(1, 2)],
  ['gestureSelection end', TICK.slice(2)],
  ['boom weak', KNOCK],
  ['boom strong', [['impact', { style: 'HEAVY' }]]],
  ['burst', [['vibrate', { duration: 100 }]]],
  ['acoustic', TICK],
  ['virtualkey', KNOCK],
  ['longpress', KNOCK],
  ['keyboardtap', KNOCK],
])

export const haptic = (): AdapterOf<'haptic'> => ({
  operations: {
    async feedback({ type, style }) {
      const [kind, manner] = [plainText(type ?? ''), plainText(style ?? '')]
      for (const [operation, options] of feelingsOf(kind, manner)) await Haptics[operation]!(options)
    },
  },
})

function feelingsOf(kind: string, manner: string): readonly Feeling[] {
  if (kind === 'impact') return [['impact', { style: manner.toUpperCase() }]]
  if (kind === 'notification') return [['notification', { type: manner.toUpperCase() }]]
  return FEELINGS.get(`${kind} ${manner}`) ?? FEELINGS.get(kind) ?? []
}
