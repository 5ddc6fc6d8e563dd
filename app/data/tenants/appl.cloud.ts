// Operations for the screens that list shops and their products. Everybody may call them.

import { isNull } from '../../../common/values'
import { cloudPart } from '../../../runtime'
import { readCount, readKey, readText } from '../../library/sent'
import { deleteFiles, deleteTexts } from '../base/leftovers.cloud'
import { pageOf } from '../base/queries'
import { inCircle } from '../shops/nearby.cloud'
import { Appl } from './appl'
import { AppTesto } from './appTesto'
import { switchModulesOff, validateApp } from './applAdmin.cloud'
import { elencoNegozi } from './elencoNegozi.cloud'
import { searchShops } from './shopSearch.cloud'
import {
  categoriesOfAgency,
  shopCategoriesOf,
  productCategories,
  languagesOfApp,
  productsOf,
} from './storefront.cloud'

/** The app's own texts, with a picture to share. */
export const appTesto = cloudPart(AppTesto, {
  load: 'everybody',
  // The picture belongs to the app, not to the single text, so the key given is IDApp. It goes
  // with the same 'Appl' that the logos use below.
  onSave: (testo, phase) => deleteFiles(testo, phase, 'Appl', ['ImgCondividi'], () => testo.IDApp),
})

/**
 * Arguments arrive as the caller sent them, so texts, keys and counts pass through readText,
 * readKey and readCount before a query uses them. A new operation has to do the same and must name
 * who may call it in `by`.
 */
export const appl = cloudPart(Appl, {
  load: 'everybody',
  onValidate: validateApp,
  // The steps run one after the other, and each is awaited: if one fails, those after it don't
  // start and the error reaches whoever is saving.
  async onSave(app, phase) {
    await switchModulesOff(app, phase)
    await deleteTexts(app, phase, app.collDelTesto)
    // Here the key is the app's own Codice. It is given as a function, so it is read when
    // deleteFiles asks for it.
    await deleteFiles(app, phase, 'Appl', ['Logo', 'Logo2'], () => app.Codice)
  },
  call: {
    getCollLingua: {
      by: 'everybody',
      run: (session, codeApp) => languagesOfApp(session, readText(codeApp)),
    },
    getCollCatNeg: {
      by: 'everybody',
      run: (session, codApp, codLingua) => shopCategoriesOf(session, readText(codApp), readText(codLingua)),
    },
    loadCatNegoziSub: {
      by: 'everybody',
      run: (session, codAgenzia, codLingua) =>
        categoriesOfAgency(session, readKey(codAgenzia), readText(codLingua)),
    },
    elencoNegozi: { by: 'everybody', run: elencoNegozi },
    getCollNegozi: {
      by: 'everybody',
      // Passes neither a category nor a page, unlike getCollNegoziNew, which runs the same search
      // with both.
      run: (session, codApp, strSearch, codLingua) =>
        searchShops(session, {
          IDApp: readText(codApp),
          IDLingua: readText(codLingua),
          testo: readText(strSearch),
          vende: true,
        }),
    },
    getCollNegoziNew: {
      by: 'everybody',
      // An empty category means no restriction, so readKey runs only when there is a text to read.
      // Otherwise IDCategoria stays undefined.
      run: (session, maxResults, numOffset, codApp, strSearch, codLingua, codCategoria) =>
        searchShops(
          session,
          {
            IDApp: readText(codApp),
            IDLingua: readText(codLingua),
            testo: readText(strSearch),
            IDCategoria: readText(codCategoria) ? readKey(codCategoria) : undefined,
            vende: true,
          },
          pageOf(readCount(maxResults), readCount(numOffset)),
        ),
    },
    loadNegoziSub: {
      by: 'everybody',
      // Differs from the two searches above in `vende: false` and in having no page: the circle is
      // applied to the shops found, so a page cut earlier could lose shops that lie within it.
      run: async (session, codApp, strSearch, codLingua, objFilter, codCategoria) => {
        const found = await searchShops(session, {
          IDApp: readText(codApp),
          IDLingua: readText(codLingua),
          testo: readText(strSearch),
          IDCategoria: isNull(codCategoria) ? undefined : readKey(codCategoria),
          vende: false,
        })
        return inCircle(session, found, objFilter)
      },
    },
    getCollCatProd: {
      by: 'everybody',
      // The flags count only when they are exactly true: a missing value, 1 or the text 'true'
      // leaves them off. productCategories takes a list of shops, so the single key is wrapped in
      // one.
      run: (session, codNeg, codLingua, bAttivo, MdlPrenotabile) =>
        productCategories(session, [readKey(codNeg)], readText(codLingua), {
          activeOnly: bAttivo === true,
          withBookable: MdlPrenotabile === true,
        }),
    },
    getCollProdotti: {
      by: 'everybody',
      // The order of these parameters is the order in which callers send them, so a new one
      // belongs at the end. Here the filter text comes after the page values, but productsOf takes
      // it before them.
      run: (session, codCategoria, codLingua, maxResults, numOffset, strFiltro, bAttivo, MdlPrenotabile) =>
        productsOf(
          session,
          readKey(codCategoria),
          readText(codLingua),
          readText(strFiltro),
          { activeOnly: bAttivo === true, withBookable: MdlPrenotabile === true },
          pageOf(readCount(maxResults), readCount(numOffset)),
        ),
    },
  },
})
