// What a list shows when there is nothing in it: the town's logo, and what will stand there one day.

import { box, image, text } from '../../../runtime'
import type { Design, Session } from '../../../runtime'
import { pictureOf } from './pictures'

export const emptyState = (words: string) =>
  box({
    className: 'empty-state',
    visible: false,
    children: {
      imgLogo: image({ width: 200, visible: false }),
      txtVuoto: text({ type: 'h5', text: words }),
    },
  })

type EmptyState = ReturnType<typeof emptyState> extends Design<infer State> ? State : never

export function showEmpty(session: Session, shown: EmptyState, isEmpty: boolean): void {
  showLogo(session, shown.imgLogo)
  shown.visible = isEmpty
}

/** The town's logo, if it has one. */
export function showLogo(session: Session, logo: { src?: string | null; visible?: boolean }): void {
  const address = pictureOf(session, 'Appl', session.appAttiva?.Logo2)
  if (address) logo.src = address
  logo.visible = address !== undefined
}
