// The popups in which the app asks something. They are loaded after the first screen.

import type {
  ActionSheetOptions,
  AlertAnswer,
  AlertOptions,
  MenuOptions,
  PopupKind,
} from '../../../../common/popups'
import type { MainFrame } from '../../../widget'
import { showActionSheet } from './actionSheet'
import { showAlert } from './alert'
import { showMenu } from './menu'
import type { ShowPopup } from './popups'

/**
 * Connects the popups that ask something with the code that waits for the answer. The first table
 * hands each kind's options to its show function and passes the result to a callback. The second
 * builds fixed alerts from a text, and for confirm and prompt sends the answer to the frame under
 * the question's cbId.
 */
export const QUESTIONS = {
  alert(client, options: AlertOptions, answer, cbId) {
    // Without values the bare button is the answer. With values, button is spread in last and wins
    // over a field of that name.
    showAlert(
      client,
      options,
      (button, values) => answer(values ? ({ ...values, button } satisfies AlertAnswer) : button),
      cbId,
    )
  },
  actionsheet: (client, options: ActionSheetOptions, answer, cbId) =>
    showActionSheet(client, options, answer, cbId),
  menu: (client, options: MenuOptions, answer, cbId) => showMenu(client, options, answer, cbId),
} satisfies Partial<Record<PopupKind, ShowPopup>>

export interface Question {
  txt?: string
  def?: string
  cbId?: string
}

/** The commands for which browsers have dialogs of their own. */
export const DIALOGS = {
  alert: ({ client }: MainFrame, text: string) =>
    showAlert(client, { title: 'alert', message: text, buttons: ['Ok'] }, () => undefined),
  // Ok must stay at index 1, which the comparison relies on.
  confirm: (frame: MainFrame, { txt, cbId }: Question) =>
    showAlert(
      frame.client,
      { title: 'confirm', message: txt, buttons: ['Cancel', 'Ok'] },
      (button) => frame.sendAnswer(cbId, { res: button === 1 }),
      cbId,
    ),
  // The input's id is the key under which its text comes back.
  prompt: (frame: MainFrame, { txt, def, cbId }: Question) =>
    showAlert(
      frame.client,
      {
        title: 'prompt',
        message: txt,
        buttons: ['Cancel', 'Ok'],
        inputs: [{ id: 'prompt', value: def, focus: true }],
      },
      (button, values) => frame.sendAnswer(cbId, { res: button === 1 ? values?.prompt : '' }),
      cbId,
    ),
}
