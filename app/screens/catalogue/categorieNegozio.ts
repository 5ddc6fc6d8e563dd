// The kinds of shops that the town has.

import { box, content, image, item, label, list, page, screenOf, text } from '../../../runtime'
import type { Collection } from '../../../runtime'
import { resMap } from '../../resMap'
import { VCategoriaNegozio } from '../../data/shops/categoriaNegozio'
import { Appl } from '../../data/tenants/appl'
import { Actions } from '../shared/actions'
import { CARICAMENTO } from '../shared/messages'
import { listOn } from '../shared/rows'
import { topBar } from '../shared/topBar'

/**
 * onBuild binds the list to a function that fills one row, and onLoad fetches the categories for
 * the active app and the user's language and assigns them to the collection. Pressing a row opens
 * NegoziLista with that category.
 */
export class CategorieNegozio extends screenOf('CategorieNegozio', {
  page: page({
    className: 'in-columns',
    children: {
      header: topBar('Categorie commerciali'),
      content: content({
        children: {
          lstCategorie: list({
            noLines: true,
            className: 'columns',
            children: {
              tplCategoria: item({
                type: 'button',
                detail: 'none',
                children: {
                  circle: box({
                    className: 'category-circle my-1 mr-3 ml-0',
                    children: { icon: image({ width: 34 }) },
                  }),
                  label: label({
                    children: {
                      lblCategoria: text({ type: 'span', className: 'd-block font-weight-semibold' }),
                      lblDescCat: text({ className: 'd-block font-13 quiet' }),
                    },
                  }),
                },
              }),
            },
          }),
        },
      }),
    },
  }),
}) {
  /**
   * Shared by the rows and the loading. Field initialisers run after the base constructor, so
   * `this.app` can be used here.
   */
  private readonly actions = new Actions(this.app)
  private categorie!: Collection<VCategoriaNegozio>

  override onBuild(): void {
    const { tplCategoria } = this.page.content.lstCategorie
    // Titles and descriptions that are null become empty strings.
    this.categorie = listOn(this, VCategoriaNegozio, tplCategoria, (categoria, element) => {
      element.label.lblCategoria.innerText = categoria.Titolo ?? ''
      element.label.lblDescCat.innerText = categoria.Descrizione ?? ''
      // The file name is a key into resMap and not a path. Without a name, or with one that resMap
      // doesn't know, the image gets an empty source.
      element.circle.icon.src = resMap.get(categoria.Filename ?? '') ?? ''
      // The handler holds the whole category of its row, so the next screen receives the object
      // itself and not just a key.
      element.onClick = () => this.actions.open('NegoziLista', { objCat: categoria })
    })
  }

  override async onLoad(): Promise<void> {
    const { appAttiva, utente } = this.app
    // Handed to `fill` as a function, so that it runs under the waiting text CARICAMENTO.
    const load = async (): Promise<void> => {
      // Assigned only once the answer is there; a failed call leaves the collection as it was. An
      // active app with a Codice is required, while a missing language is passed as an empty
      // string.
      this.categorie.collection = await Appl.getCollCatNeg(
        this.app,
        appAttiva!.Codice!,
        utente?.IDLinguaApp ?? '',
      )
    }
    await this.actions.fill(this.page.content, load, CARICAMENTO)
  }
}
