// Finds the pictures of records, and shows them.

import { image, slider } from '../../../runtime'
import type { ElementOf, Session } from '../../../runtime'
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
function backgroundOf(address: string | undefined): Record<string, string> {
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

const slide = () => image({ className: 'product-slide', alt: '', visible: false })

/** Up to three pictures, of which one is seen at a time. */
export const slides = () =>
  slider({
    className: 'product-slides',
    pagination: 'bullets',
    children: { Immagine1: slide(), Immagine2: slide(), Immagine3: slide() },
  })
type Slides = ElementOf<typeof slides>

const PICTURES = ['Immagine1', 'Immagine2', 'Immagine3'] as const

export function showSlides(
  shown: Slides,
  session: Session,
  kind: Parameters<typeof recordFileAddress>[0],
  record: { readonly [Name in (typeof PICTURES)[number]]: string | null },
): void {
  for (const name of PICTURES) {
    const address = pictureOf(session, kind, record[name])
    if (address) shown[name].src = address
    shown[name].visible = address !== undefined
  }
  shown.visible = PICTURES.some((name) => record[name])
}
