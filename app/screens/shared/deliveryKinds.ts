// Shows the kinds of delivery that a shop offers, with the minimum order of each.

import { box, icon, text } from '../../../runtime'
import type { ElementOf } from '../../../runtime'
import { translatorOf } from '../../library/translation'
import { vlTipoConsegna } from '../../valueLists/app'
import type { StatoNegozio } from '../../data/shops/negozio'

/** Before the lowest of several prices. */
export const DA = { t: 'da ' }

const kind = (name: string, iconName: string) =>
  box({
    className: 'delivery-kind',
    tooltip: { text: name, position: 'bottom' },
    children: {
      icoCons: icon({ icon: iconName, color: 'primary' }),
      lblTipo: text({ type: 'span', text: name, className: 'for-readers' }),
      lblCostoConsegna: text({ type: 'span' }),
    },
  })

export const deliveryKinds = () =>
  box({
    className: 'delivery-kinds',
    children: {
      Domicilio: kind('Consegna a Domicilio', 'vyk-camion'),
      Asporto: kind('Ritiro al negozio (take away)', 'vyk-bag'),
      Prenotazione: kind('Prenotazione', 'vyk-prenotazione'),
    },
  })

type DeliveryKinds = ElementOf<typeof deliveryKinds>

export function showDeliveryKinds(shown: DeliveryKinds, offered?: StatoNegozio['TipiConsegna'] | null): void {
  for (const name of ['Domicilio', 'Asporto', 'Prenotazione'] as const) {
    const found = offered?.find(({ TipoConsegna }) => TipoConsegna === vlTipoConsegna[name])
    shown[name].visible = found !== undefined
    // The column is written in Italian: "da € 2,50".
    const cost = found?.TxtCostoMinimo?.replace(DA.t, translatorOf(shown.app)(DA))
    shown[name].lblCostoConsegna.innerText = cost ?? ''
  }
}
