// What the cloud does with products: it keeps their files and copies whole products. Phones only read products through
// the view.

import { cloudPart } from '../../../runtime'
import type { Session } from '../../../runtime'
import { dbVyk } from '../../tables/dbVyk'
import { refusal } from '../../library/esitoFx'
import type { Esito } from '../../library/esitoFx'
import { RecordFiles } from '../../library/recordFiles'
import { deleteFiles, deleteTexts } from '../base/leftovers.cloud'
import { Negozio } from '../shops/negozio'
import { textForUser } from '../base/texts'
import { Prodotto, ProdottoLingua } from './prodotto'

const FILES = ['Immagine1', 'Immagine2', 'Immagine3', 'FilePdf'] as const

export const prodotto = cloudPart(Prodotto, {
  onSave: (product, phase) => deleteTexts(product, phase, product.collDelTesto),
})

export const prodottoLingua = cloudPart(ProdottoLingua, {
  onSave: (text, phase) =>
    deleteFiles(text, phase, 'Prodotto', FILES, async () => {
      const { app: session, parent, IDProdotto } = text
      const owner = parent instanceof Prodotto ? parent : await Prodotto.loadByKey(session, IDProdotto)
      return owner && idAppOf(session, owner)
    }),
})

export function getProdLingua({ collTesto }: Prodotto): Promise<ProdottoLingua> {
  return textForUser(collTesto)
}

/**
 * Copies a product with its texts, files, tags and options. The copy is switched off, so that it can be changed first.
 */
export async function duplicaProdotto(session: Session, Codice: string): Promise<Esito> {
  const source = await Prodotto.loadByKey(session, { Codice })
  if (!source) throw new Error('The product is not there')
  const { collTag, collDelTesto, collFullCatOpz } = source
  await Promise.all([collTag.load(), collDelTesto.load(), collFullCatOpz.load({ childLevel: 2 })])
  const copy = source.duplicate()
  copy.Attivo = false
  const files = new RecordFiles(session, 'Prodotto', await idAppOf(session, source))
  try {
    // If the product can't be stored, the copied files are deleted again.
    await dbVyk(session).transaction(async () => {
      for (const text of copy.collDelTesto)
        for (const column of FILES) text[column] = (await files.copy(text[column])) || null
      if (!(await copy.save())) throw new NotStored()
    })
  } catch (error) {
    if (!(error instanceof NotStored)) throw error
    const own = copy.getErrors()
    const language = session.appAttiva?.IDLinguaDefault
    const text = [...copy.collDelTesto].find(({ IDLingua }) => IDLingua === language)
    return refusal((own.length > 0 ? own : (text?.getErrors() ?? [])).join('<br>'))
  }
  return { EsitoBool: true, Testo: '' }
}

class NotStored extends Error {}

async function idAppOf(session: Session, { IDNegozio }: Prodotto): Promise<string | null> {
  return (await Negozio.loadByKey(session, { Codice: IDNegozio }))?.IDApp ?? null
}
