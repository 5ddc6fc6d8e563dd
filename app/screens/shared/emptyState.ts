// What an empty list shows: the town's logo, and a text about what will appear there.

import { box, image, text } from '../../../runtime'
import type { Collection, Document, ElementOf, Session } from '../../../runtime'
import type { Page } from '../../data/base/queries'
import { pictureOf } from './pictures'
import { Pages } from './rows'

export const emptyState = (words: string) =>
  box({
    className: 'empty-state',
    visible: false,
    children: {
      imgLogo: image({ className: 'big-logo', width: 200, visible: false }),
      txtVuoto: text({ type: 'h5', text: words }),
    },
  })

type EmptyState = ElementOf<typeof emptyState>

interface FilledList<D extends Document> {
  readonly rows: Collection<D>
  readonly empty: EmptyState
}

/** Shows what is found, page by page, or that there is nothing. */
export async function fillList<D extends Document>(
  session: Session,
  { rows, empty }: FilledList<D>,
  find: (page: Page) => Promise<Collection<D>>,
): Promise<void> {
  showLogo(session, empty.imgLogo)
  await new Pages(rows, find).begin()
  empty.visible = rows.length === 0
}

/** Shows the town's logo, if it has one. */
export function showLogo(session: Session, logo: { src?: string | null; visible?: boolean }): void {
  const address = pictureOf(session, 'Appl', session.appAttiva?.Logo2)
  if (address) logo.src = address
  logo.visible = address !== undefined
}
