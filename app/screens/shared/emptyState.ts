// What an empty list shows: the town's logo, and a text about what will appear there.

import type { TranslatableText } from '../../../common/texts'
import { box, image, text } from '../../../runtime'
import type { Collection, Design, Document, Session } from '../../../runtime'
import { whileWaiting } from './messages'
import { pictureOf } from './pictures'

export const emptyState = (words: string) =>
  box({
    className: 'empty-state',
    visible: false,
    children: {
      imgLogo: image({ className: 'big-logo', width: 200, visible: false }),
      txtVuoto: text({ type: 'h5', text: words }),
    },
  })

type EmptyState = ReturnType<typeof emptyState> extends Design<infer State> ? State : never

interface FilledList<D extends Document> {
  readonly rows: Collection<D>
  readonly empty: EmptyState
  readonly waiting: TranslatableText
}

/** Shows what is found, or that there is nothing. */
export async function fillList<D extends Document>(
  session: Session,
  { rows, empty, waiting }: FilledList<D>,
  find: () => Promise<Collection<D>>,
): Promise<void> {
  showLogo(session, empty.imgLogo)
  const found = await whileWaiting(session, waiting, find)
  rows.collection = found
  empty.visible = found.length === 0
}

/** Shows the town's logo, if it has one. */
export function showLogo(session: Session, logo: { src?: string | null; visible?: boolean }): void {
  const address = pictureOf(session, 'Appl', session.appAttiva?.Logo2)
  if (address) logo.src = address
  logo.visible = address !== undefined
}
