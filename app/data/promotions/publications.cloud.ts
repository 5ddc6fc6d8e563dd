// Banners, news, offers and campaigns with their texts: the text that somebody edits in his language, and what is deleted
// together with a record or a text.

import { cloudPart } from '../../../runtime'
import type { CloudPart, Collection, Document, DocumentClass } from '../../../runtime'
import type { RecordKind } from '../../library/recordFiles'
import { deleteFiles, deleteTexts } from '../base/leftovers.cloud'
import { textForUser } from '../base/texts'
import { Banner, BannerLingua } from './banner'
import { News, NewsLingua } from './news'
import { Notifica, NotificaLingua } from './notifica'
import { Offerta, OffertaLingua } from './offerta'

/**
 * Each call gives two parts, one for the record and one for its texts. It runs while the module
 * loads, before `PICTURES` has its value. That works because the list is read only later, when a
 * text is saved.
 */
export const publicationRights: readonly CloudPart[] = [
  ...withTexts('Banner', Banner, BannerLingua, 'IDBanner'),
  ...withTexts('News', News, NewsLingua, 'IDNews'),
  ...withTexts('Offerta', Offerta, OffertaLingua, 'IDOfferta'),
  ...withTexts('Notifica', Notifica, NotificaLingua, 'IDNotifica'),
]

/**
 * Like the three functions below, it takes the text from the record's own collection `collTesto`
 * and leaves the choice of language to `textForUser`.
 */
export function getBannerLingua({ collTesto }: Banner): Promise<BannerLingua> {
  return textForUser(collTesto)
}

export function getNewsLingua({ collTesto }: News): Promise<NewsLingua> {
  return textForUser(collTesto)
}

export function getOffertaLingua({ collTesto }: Offerta): Promise<OffertaLingua> {
  return textForUser(collTesto)
}

export function getNotificaLingua({ collTesto }: Notifica): Promise<NotificaLingua> {
  return textForUser(collTesto)
}

/**
 * The picture columns of all kinds of text in one list: news have the two numbered ones, offers
 * and campaigns the first.
 */
const PICTURES = ['Immagine', 'Immagine1', 'Immagine2']

/**
 * What `withTexts` needs from a record: the app it belongs to, and the collection of texts that is
 * handed to `deleteTexts`.
 */
interface Master extends Document {
  readonly IDApp: string | null
  readonly collDelTesto: Collection
}

/** `by`: the column of the texts with the record's key. */
function withTexts<M extends Master>(
  kind: RecordKind,
  MasterClass: DocumentClass<M>,
  TextClass: DocumentClass,
  by: string,
): CloudPart[] {
  // Saving a record takes care of its texts, and saving a text takes care of its pictures. To
  // delete files, the key of the app is needed, which only the record has. It comes from the
  // parent when the text hangs on one, otherwise the record is loaded by the key in column `by`.
  // If that isn't found either, the answer is undefined.
  return [
    cloudPart(MasterClass, {
      onSave: (master, phase) => deleteTexts(master, phase, master.collDelTesto),
    }),
    cloudPart(TextClass, {
      onSave: (text, phase) =>
        deleteFiles(text, phase, kind, PICTURES, async () => {
          const { app: session, parent } = text
          if (parent instanceof MasterClass) return parent.IDApp
          return (await MasterClass.loadByKey(session, text.getColumn(by) as string | null))?.IDApp
        }),
    }),
  ]
}
