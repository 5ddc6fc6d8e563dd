// Loads what is published for a limited time: banners, news and offers.

import type { Collection, Document, DocumentClass, Session } from '../../../runtime'
import { formatData } from '../../library/dates'

type Published = Document & Record<'IDApp' | 'DataInizio' | 'DataFine', unknown>

/** The town's records whose time has begun and isn't over yet, the oldest first. */
export function loadCurrent<D extends Published>(
  session: Session,
  PublishedClass: DocumentClass<D>,
  which: { readonly Attiva?: true } = {},
): Promise<Collection<D>> {
  const now = formatData(new Date(), 'YYYY-MM-DD HH:mm')
  const template = {
    ...which,
    IDApp: `=${session.appAttiva?.Codice ?? ''}`,
    DataInizio: `<${now}`,
    DataFine: `>${now}`,
  }
  return PublishedClass.loadCollection(session, template, { useQBE: true, orderBy: 'DataInizio' })
}
