// Finds the pictures of records, and shows them.

import type { Session } from '../../../runtime'
import { recordFileAddress } from '../../library/recordFiles'

/** The address of a picture. Nothing when the record has none. */
export function pictureOf(
  session: Session,
  kind: Parameters<typeof recordFileAddress>[0],
  name: string | null | undefined,
): string | undefined {
  if (!name) return undefined
  const server = session.getParameter('syncServerUrl') ?? session.application.serverUrl
  return `${server}/app/files/${recordFileAddress(kind, session.appAttiva?.Codice ?? '', name)}`
}

/** The style for a box that is filled by a picture. */
export function backgroundOf(address: string | undefined): Record<string, string> {
  return { backgroundImage: address ? `url('${address}')` : 'none' }
}

/** Fills the element with the picture of a record. */
export function showPicture(
  element: { style?: object },
  session: Session,
  ...picture: [kind: Parameters<typeof recordFileAddress>[0], name: string | null | undefined]
): void {
  element.style = { ...element.style, ...backgroundOf(pictureOf(session, ...picture)) }
}
