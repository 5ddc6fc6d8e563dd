// Loads what is published for a limited time: banners, news and offers.

import type { Collection, Document, DocumentClass, Session } from '../../../runtime'
import { formatData } from '../../library/dates'
import type { Page } from '../base/queries'

type Published = Document & Record<'IDApp' | 'DataInizio' | 'DataFine', unknown>

/** The town's records whose time has begun and isn't over yet, the oldest first. Without a `page`, all of them. */
export function loadCurrent<D extends Published>(
  session: Session,
  PublishedClass: DocumentClass<D>,
  which: { readonly Attiva?: true } = {},
  page?: Page,
): Promise<Collection<D>> {
  const now = formatData(new Date(), 'YYYY-MM-DD HH:mm')
  const template = {
    ...which,
    IDApp: `=${session.appAttiva?.Codice ?? ''}`,
    DataInizio: `<${now}`,
    DataFine: `>${now}`,
  }
  return PublishedClass.loadCollection(session, template, {
    ...page,
    useQBE: true,
    orderBy: 'DataInizio, Codice',
  })
}
