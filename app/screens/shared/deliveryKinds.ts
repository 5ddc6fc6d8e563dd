// Shows the kinds of delivery that a shop offers, with the minimum order of each.

import { box, icon, text, translatorOf } from '../../../runtime'
import type { ElementOf, Session } from '../../../runtime'
import { vlTipoConsegna } from '../../valueLists/app'
import type { StatoNegozio } from '../../data/shops/negozio'

/** Before the lowest of several prices. */
export const DA = { t: 'da ' }

/** The words and the icon of each. */
export const KINDS = {
  Domicilio: ['Consegna a Domicilio', 'vyk-camion'],
  Asporto: ['Ritiro al negozio (take away)', 'vyk-bag'],
  Prenotazione: ['Prenotazione', 'vyk-prenotazione'],
} as const
export type Kind = keyof typeof KINDS
type Offered = StatoNegozio['TipiConsegna']

const kind = ([name, iconName]: readonly [name: string, iconName: string]) =>
  box({
    className: 'delivery-kind',
    visible: false,
    tooltip: { text: name, position: 'bottom' },
    children: {
      icoCons: icon({ icon: iconName, color: 'primary' }),
      lblTipo: text({ type: 'span', text: name, className: 'for-readers' }),
      lblCostoConsegna: text({ type: 'span' }),
    },
  })

/** They show nothing until the costs are known. */
export const deliveryKinds = () =>
  box({
    className: 'delivery-kinds',
    children: {
      Domicilio: kind(KINDS.Domicilio),
      Asporto: kind(KINDS.Asporto),
      Prenotazione: kind(KINDS.Prenotazione),
    },
  })

type DeliveryKinds = ElementOf<typeof deliveryKinds>

export function showDeliveryKinds(shown: DeliveryKinds, offered?: Offered | null): void {
  for (const name of ['Domicilio', 'Asporto', 'Prenotazione'] as const) {
    const cost = lowestCost(shown.app, name, offered)
    shown[name].visible = cost !== undefined
    shown[name].lblCostoConsegna.innerText = cost ?? ''
  }
}

/** In words. Undefined when the shop doesn't offer this kind. */
export function lowestCost(session: Session, name: Kind, offered?: Offered | null): string | undefined {
  const found = offered?.find(({ TipoConsegna }) => TipoConsegna === vlTipoConsegna[name])
  // The column is written in Italian: "da € 2,50".
  return found && (found.TxtCostoMinimo ?? '').replace(DA.t, translatorOf(session)(DA))
}
