// A product in the user's language, as customers see and choose it.

import * as tables from '../../DBVyk/catalogueTables'
import { languageView } from '../languageView'

export class VProdotto extends languageView('ZOVIR.VProdotto', tables.Prodotto, {
  texts: tables.ProdottoLingua,
  by: 'IDProdotto',
  show: [
    'Nome',
    'Sottotitolo',
    'Descrizione',
    'DescrizioneSintetica',
    'Immagine1',
    'Immagine2',
    'Immagine3',
    'FilePdf',
    'CtaPdf',
  ],
}) {}
