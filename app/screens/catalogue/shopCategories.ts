// The categories of what a shop sells, as the page of the shop shows them. Wide windows also have them beside the products.

import { box, image, item, label, list } from '../../../runtime'
import type { Collection, ElementOf, Session, View } from '../../../runtime'
import { resMap } from '../../resMap'
import { VCategoriaProdotto } from '../../data/catalogue/categoriaProdotto'
import type { Negozio } from '../../data/shops/negozio'
import { Appl } from '../../data/tenants/appl'
import { listOn } from '../shared/rows'

export const shopCategories = (className: string) =>
  list({
    noLines: true,
    className,
    children: {
      tplCategoria: item({
        type: 'button',
        detail: 'none',
        children: {
          circle: box({
            className: 'category-circle my-1 mr-3 ml-0',
            children: { icon: image({ width: 34 }) },
          }),
          label: label({ className: 'font-weight-semibold' }),
        },
      }),
    },
  })

type ShopCategories = ElementOf<typeof shopCategories>

/** `open`: what a tap on a category does. `isOpen`: whether the screen shows its products. */
export function categoriesOn(
  view: View,
  { tplCategoria }: ShopCategories,
  open: (categoria: VCategoriaProdotto) => unknown,
  isOpen?: (categoria: VCategoriaProdotto) => boolean,
): Collection<VCategoriaProdotto> {
  return listOn(view, VCategoriaProdotto, tplCategoria, (categoria, element) => {
    element.label.innerText = categoria.Descrizione ?? ''
    if (isOpen?.(categoria)) element.label.className = 'font-weight-semibold text-primary'
    element.circle.icon.src = resMap.get(categoria.Filename ?? '') ?? ''
    element.onClick = () => open(categoria)
  })
}

export function loadCategories(app: Session, { Codice }: Negozio): Promise<Collection<VCategoriaProdotto>> {
  return Appl.getCollCatProd(
    app,
    Codice!,
    app.utente?.IDLinguaApp ?? '',
    true,
    app.appAttiva!.MdlPrenotazione,
  )
}
