// Rewards that customers get for their points.

import { translatorOf } from '../../../runtime'
import type { Collection, Session, ValidationReason } from '../../../runtime'
import * as tables from '../../tables/promotionTables'
import { formatData, ISO_DAY } from '../../library/dates'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import type { Page } from '../base/queries'
import { requireColumns } from '../base/required'

const REGOLA = {
  t: 'Ogni @soglia € di spesa, otterrai un punto per poter scegliere uno tra i nostri fantastici premi scegliendo la consegna a domicilio!',
}
const IN_ATTESA = {
  t: 'I punti di un nuovo ordine si aggiungono quando paghi con la carta, oppure quando il negozio lo accetta.',
}
const UN_PUNTO = { t: '1 punto' }
const PUNTI = { t: '@n punti' }
const PUNTI_MANCANTI = { t: 'Inserire i punti necessari per ritirare il premio' }

export class Premio extends dataClass(tables.Premio) {}

export class PremioLingua extends dataClass(tables.PremioLingua) {}

export class VPremio extends languageView('ZOVIR.VPremio', tables.Premio, {
  texts: tables.PremioLingua,
  by: 'IDPremio',
  show: ['Descrizione'],
}) {
  /** The rewards that can be chosen today, the cheapest first. Without a `page`, all of them. */
  static offered(session: Session, page?: Page): Promise<Collection<VPremio>> {
    const today = formatData(new Date(), ISO_DAY)
    const template = {
      IDApp: `=${session.appAttiva?.Codice ?? ''}`,
      // One that begins in the course of the day can be chosen from tomorrow on.
      DataDa: `:${today} 00:00`,
      DataA: `${today}:`,
    }
    const order = { useQBE: true, orderBy: 'Punti, Descrizione, Codice' }
    return VPremio.loadCollection(session, template, { ...page, ...order })
  }

  override onValidate(reason: ValidationReason): void {
    if (reason !== 'save' || this.deleted) return
    requireColumns(this, ['Descrizione'], { t: 'Inserire una descrizione' })
    if (!this.Punti) this.setError(translatorOf(this.app)(PUNTI_MANCANTI), 'Punti')
    requireColumns(this, ['DataDa'], { t: 'Inizio validità premio' })
    requireColumns(this, ['DataA'], { t: 'Fine validità premio' })
  }
}

/** "10 punti" */
export function pointsText(session: Session, n: number): string {
  return translatorOf(session)(n === 1 ? UN_PUNTO : PUNTI, { n })
}

/** Tells customers how and when they get points. */
export function pointsRule(session: Session): string {
  const rule = translatorOf(session)(REGOLA, { soglia: session.appAttiva?.FidelitySoglia ?? 0 })
  return `${rule} ${pointsToCome(session)}`
}

/** Otherwise a customer would take the points of the order that he has just sent for lost. */
export function pointsToCome(session: Session): string {
  return translatorOf(session)(IN_ATTESA)
}
