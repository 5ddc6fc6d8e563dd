// Shows the app's questions and messages as boxes of the page instead of the browser's own dialogs.

import type { LoadingOptions, PopupKind, ToastOptions } from '../../../../common/popups'
import type { AppCommand, Client, MainFrame } from '../../../widget'
import { overlaysOf } from '../../kit/overlay'
import { setLoading } from './loading'
import type * as Questions from './questions'
import { showToast } from './toast'

export type ShowPopup = (
  client: Client,
  options: never,
  answer: (res?: unknown) => void,
  cbId: unknown,
) => void

/** What the app may say before its questions are loaded, also without a network. */
const NOTICES = {
  toast: (client, options: ToastOptions, answer) => showToast(client, options, () => answer()),
  loading: (client, options: LoadingOptions, answer) => setLoading(client, options, () => answer()),
} satisfies Partial<Record<PopupKind, ShowPopup>>

const notices: ReadonlyMap<unknown, ShowPopup> = new Map(Object.entries(NOTICES))
/** The kinds of questions, and the commands for which browsers have dialogs. */
const ASKING = ['alert', 'actionsheet', 'menu']
const DIALOGS = ['alert', 'confirm', 'prompt'] as const

/** The registry loads the questions under this name, as if they were a widget. */
export const QUESTIONS = 'Questions'
const loaded = new WeakMap<Client, typeof Questions>()

export function addQuestions(client: Client, questions: typeof Questions): void {
  loaded.set(client, questions)
}

export function installPopups({ mainFrame: { commands } }: Client): void {
  // Kinds of popups that this set doesn't know are passed to the earlier sets.
  const others = commands.get('popup')
  const own = {
    popup(frame: MainFrame, content: { options?: { type?: unknown }; cbId?: unknown }) {
      const { options = {}, cbId } = content
      const show = (popup: ShowPopup): void =>
        popup(frame.client, options as never, (res) => frame.sendAnswer(cbId, { res }), cbId)
      const notice = notices.get(options.type)
      if (notice) show(notice)
      else if (ASKING.includes(options.type as string))
        ask(frame, cbId, ({ QUESTIONS: kinds }) => show(kinds[options.type as keyof typeof kinds]))
      else others?.(frame, content)
    },
    /**
     * Closes the popup with this id. Without an id it closes all popups, but neither pages nor the panels of fields.
     */
    closePopup({ client }: MainFrame, cbId?: unknown) {
      for (const overlay of overlaysOf(client).slice())
        if (
          cbId
            ? overlay.options.cbId === cbId
            : !overlay.node.matches('ion-modal, ion-picker-cmp, .screen-box')
        )
          overlay.withdraw()
    },
  }
  for (const [name, command] of Object.entries(own)) commands.set(name, command as AppCommand)
  for (const name of DIALOGS)
    commands.set(name, (frame, content) =>
      ask(frame, (content as Questions.Question | undefined)?.cbId, (questions) =>
        questions.DIALOGS[name](frame, content as never),
      ),
    )
}

/** Until the questions are loaded, the command loop waits. Then it runs the command again. */
function ask(frame: MainFrame, cbId: unknown, show: (questions: typeof Questions) => void): void {
  const questions = loaded.get(frame.client)
  if (questions) show(questions)
  // They didn't come. Nobody may wait for the answer for ever.
  else if (frame.loadRequirements({ [QUESTIONS]: { type: 'widget', name: QUESTIONS } }))
    frame.sendAnswer(cbId, { res: undefined })
}
