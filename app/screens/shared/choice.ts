// Lets the user choose from a list.

import type { AlertInput } from '../../../common/popups'
import { htmlEscape } from '../../../common/texts'
import type { TranslatableText } from '../../../common/texts'
import { translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { showMessage } from './messages'

interface Choices<Row> {
  /** A plain text: a merchant may have written it. */
  readonly title: TranslatableText
  readonly rows: readonly Row[]
  readonly label: (row: Row) => string
  readonly isChosen?: (row: Row) => boolean
  /** An icon or a picture before the label. */
  readonly icon?: (row: Row) => string | undefined
  readonly picture?: (row: Row) => string | undefined
  /** The message when the list is empty. */
  readonly empty: TranslatableText
}

const ANNULLA = { t: 'Annulla' }
const CONFERMA = { t: 'Conferma' }
const CONFIRM = 1

/** Nothing when the user cancels. */
export async function choose<Row>(session: Session, choices: Choices<Row>): Promise<Row | undefined> {
  const translate = translatorOf(session)
  const inputs = await inputsOf(session, choices, 'radio')
  if (!inputs) return undefined
  const { value } = await session.popup({
    type: 'alert',
    title: htmlEscape(translate(choices.title)),
    inputs,
    buttons: [translate(ANNULLA)],
    clickToAccept: true,
  })
  return value === undefined ? undefined : choices.rows[Number(value)]
}

/** The user can choose any number, also none. */
export async function chooseSeveral<Row>(
  session: Session,
  choices: Choices<Row>,
): Promise<readonly Row[] | undefined> {
  const translate = translatorOf(session)
  const inputs = await inputsOf(session, choices, 'checkbox')
  if (!inputs) return undefined
  const { button, ...ticked } = await session.popup({
    type: 'alert',
    title: htmlEscape(translate(choices.title)),
    inputs,
    buttons: [translate(ANNULLA), translate(CONFERMA)],
  })
  return button === CONFIRM ? choices.rows.filter((_, at) => ticked[String(at)] === true) : undefined
}

/** The choices. When there are none, the user is told. */
async function inputsOf<Row>(
  session: Session,
  { rows, label, isChosen, icon, picture, empty }: Choices<Row>,
  type: 'radio' | 'checkbox',
): Promise<readonly AlertInput[] | undefined> {
  if (rows.length === 0) await showMessage(session, empty)
  return rows.length === 0
    ? undefined
    : rows.map((row, at) => {
        const [iconName, src] = [icon?.(row), picture?.(row)]
        return {
          type,
          id: String(at),
          label: label(row),
          checked: isChosen?.(row) ?? false,
          ...(iconName && { icon: iconName }),
          ...(src && { src }),
        }
      })
}
