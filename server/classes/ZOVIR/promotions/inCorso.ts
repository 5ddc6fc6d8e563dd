// What is published for a time: banners, news and offers.

import type { Collection, Document, DocumentClass, Session } from '../../../runtime'
import { formatData } from '../../library/dates'

/** Those of the town whose time has begun and isn't over; the oldest first. */
export function loadInCorso<D extends Document>(
  session: Session,
  Published: DocumentClass<D>,
  which: { readonly Attiva?: true } = {},
): Promise<Collection<D>> {
  const now = formatData(new Date(), 'YYYY-MM-DD HH:mm')
  const template = {
    ...which,
    IDApp: `=${session.appAttiva?.Codice ?? ''}`,
    DataInizio: `<${now}`,
    DataFine: `>${now}`,
  }
  return Published.loadCollection(session, template, { useQBE: true, orderBy: 'DataInizio' })
}
