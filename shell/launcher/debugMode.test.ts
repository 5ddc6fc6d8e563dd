/*
 * Runs readDebugMode with a played setting of the phone and checks both the resulting mode and the
 * line in the console.
 */
import { expect, test, vi } from 'vitest'
import type { LauncherConfiguration } from '../../common/launcher'
import { readDebugMode } from './debugMode'

test.each<[debugMode: boolean, setting: unknown, isOn: boolean, told: string]>([
  [true, null, true, 'Debug mode enabled (config)'],
  [false, '1', true, 'Debug mode enabled (preferences)'],
  [false, '0', false, 'Debug mode disabled'],
  [false, new Error('locked'), false, 'Cannot get preferences: locked'],
])('debug mode: %s in the configuration, %s in the phone', async (debugMode, setting, isOn, told) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  // Starts with the configured mode, so the row whose reading fails shows that the mode then stays
  // as it was.
  const launcher = { configuration: { debugMode } as LauncherConfiguration, debugMode }
  // An Error in the table stands for a reading that fails.
  const read = (): Promise<unknown> =>
    setting instanceof Error ? Promise.reject(setting) : Promise.resolve(setting)
  await readDebugMode(launcher, read)
  expect(launcher.debugMode).toBe(isOn)
  expect(warn).toHaveBeenCalledWith(told)
  warn.mockRestore()
})
