// Questions of the device. In a browser they stand in its own boxes, or in those of a set of widgets.

import type { Client } from '../../../client'

export interface DeviceQuestion {
  readonly message: string
  readonly title: string
  /** The texts of the buttons. */
  readonly labels: readonly string[]
  /** What stands in the field. Without it there is none. */
  readonly text?: string
  /** By this id the session takes it back, when somebody has answered elsewhere. */
  readonly cbId?: string | undefined
}

/** `button`: the number of the pressed one, from 1. */
export type AskDevice = (question: DeviceQuestion, tell: (button: number, text: string) => void) => void

/** How the last set that has come asks. */
export const deviceQuestions = new WeakMap<Client, AskDevice>()
