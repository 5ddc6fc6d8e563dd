// Shows the app's questions and messages as boxes of the page instead of the browser's own dialogs.

import type {
  ActionSheetOptions,
  AlertAnswer,
  AlertOptions,
  LoadingOptions,
  MenuOptions,
  PopupKind,
  ToastOptions,
} from '../../../../common/popups'
import type { AppCommand, Client, MainFrame } from '../../../widget'
import { plainText } from '../../../../common/texts'
import { deviceQuestions } from '../../base/shellEmulator/questions'
import type { AskDevice } from '../../base/shellEmulator/questions'
import { create } from '../../kit/create'
import { overlaysOf } from '../../kit/overlay'
import { showActionSheet } from './actionSheet'
import { showAlert } from './alert'
import { setLoading } from './loading'
import { showMenu } from './menu'
import { showToast } from './toast'

/**
 * With never as the type of the options, functions that each want different options all fit. The
 * price is the cast where one of them is called.
 */
type Show = (client: Client, options: never, answer: (res?: unknown) => void, cbId: unknown) => void

/**
 * Alerts, sheets and menus are given the cbId, by which closePopup finds them. Toasts and covers
 * don't get it, so that command can't pick them out by id.
 */
const POPUPS = {
  alert(client, options: AlertOptions, answer, cbId) {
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
  toast: (client, options: ToastOptions, answer) => showToast(client, options, () => answer()),
  loading: (client, options: LoadingOptions, answer) => setLoading(client, options, () => answer()),
} satisfies Partial<Record<PopupKind, Show>>

/**
 * A Map and not the object itself, so that a type such as "toString" finds nothing instead of an
 * inherited method.
 */
const kinds: ReadonlyMap<unknown, Show> = new Map(Object.entries(POPUPS))

interface Question {
  txt?: string
  def?: string
  cbId?: string
}

export function installPopups(client: Client): void {
  const { commands } = client.mainFrame
  // Kinds of popups that this set doesn't know are passed to the earlier sets.
  const others = commands.get('popup')
  const own = {
    alert: ({ client }: MainFrame, text: string) =>
      showAlert(client, { title: 'alert', message: text, buttons: ['Ok'] }, () => undefined),
    // Bare strings answer their position, so Ok is 1. Cancel, which is 0, and every way of leaving
    // without a button come out as false.
    confirm: (frame: MainFrame, { txt, cbId }: Question) =>
      showAlert(
        frame.client,
        { title: 'confirm', message: txt, buttons: ['Cancel', 'Ok'] },
        (button) => frame.sendAnswer(cbId, { res: button === 1 }),
        cbId,
      ),
    // The text comes back under the id of the input, "prompt". Anything but Ok answers an empty
    // string, which can't be told from an empty text that was accepted.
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
    popup(frame: MainFrame, content: { options?: { type?: unknown }; cbId?: unknown }) {
      const { options = {}, cbId } = content
      const show = kinds.get(options.type)
      // A missing type finds no kind either and goes on to the earlier command, if there is one.
      if (show) show(frame.client, options as never, (res) => frame.sendAnswer(cbId, { res }), cbId)
      else others?.(frame, content)
    },
    /**
     * Closes the popup with this id. Without an id it closes all popups, but neither pages nor the panels of fields.
     */
    closePopup({ client }: MainFrame, cbId?: unknown) {
      // Goes through a copy, since withdrawing an overlay may take it out of the list.
      for (const overlay of overlaysOf(client).slice())
        if (
          cbId
            ? overlay.options.cbId === cbId
            : !overlay.node.matches('ion-modal, ion-picker-cmp, .screen-box')
        )
          overlay.withdraw()
    },
  }
  // Replaces commands of the same names. It has to come after the earlier popup command was read
  // above, or that one would be lost.
  for (const [name, command] of Object.entries(own)) commands.set(name, command as AppCommand)
  deviceQuestions.set(client, askForDevice(client))
}

/** The first button is the one that people usually want, which stands last here. Who leaves such a question has pressed its last one. */
function askForDevice(client: Client): AskDevice {
  return ({ message, title, labels, text, cbId }, tell) => {
    // The alert takes markup, the device sends plain text. Reading innerHTML back escapes it, so
    // "<b>" is shown as typed. The line breaks are put in afterwards, or they would be escaped
    // too.
    const asMarkup = (plain: string): string => create('p', '', plain).innerHTML.replaceAll('\n', '<br>')
    // The numbers are given before the order is turned: "Elimina" and "Lascia" become Lascia 2,
    // Elimina 1.
    const buttons = labels.map((label, at) => ({ text: label, id: at + 1 })).toReversed()
    // Only undefined means that no text is asked for. An empty string still gets its field.
    const inputs = text === undefined ? [] : [{ id: 'text', value: text, focus: true }]
    // Left without a button, a question with two labels tells 2. Without a field the text told is
    // that of an empty string.
    showAlert(
      client,
      { title: asMarkup(title), message: asMarkup(message), buttons, inputs },
      (button, values) => tell(button ?? labels.length, plainText(values?.text ?? '')),
      cbId,
    )
  }
}
