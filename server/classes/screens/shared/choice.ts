// Lets the user choose one of several things.

import type { TranslatableText } from '../../../../common/texts'
import type { Session } from '../../../runtime'
import { translatorOf } from '../../library/translation'
import { showMessage } from './messages'

interface Choices<Row> {
  readonly title: TranslatableText
  readonly rows: readonly Row[]
  readonly label: (row: Row) => string
  readonly isChosen?: (row: Row) => boolean
  /** What the user reads where there is nothing to choose. */
  readonly empty: TranslatableText
}

const ANNULLA = { t: 'Annulla' }

/** Nothing when the user leaves it. */
export async function choose<Row>(
  session: Session,
  { title, rows, label, isChosen, empty }: Choices<Row>,
): Promise<Row | undefined> {
  const translate = translatorOf(session)
  if (rows.length === 0) {
    await showMessage(session, empty)
    return undefined
  }
  const { value } = await session.popup({
    type: 'alert',
    title: translate(title),
    inputs: rows.map((row, at) => ({
      type: 'radio',
      id: String(at),
      label: label(row),
      checked: isChosen?.(row) ?? false,
    })),
    buttons: [translate(ANNULLA)],
    clickToAccept: true,
  })
  return value === undefined ? undefined : rows[Number(value)]
}
