import { createFileFromBlob } from '../../app/library/files'
import { cloudPart, File, op, set, source, tableOf, value } from '../../runtime'
import type { Database, Session } from '../../runtime'
import { Banco } from './banco'
import { foglio } from './diario'

const PICTURES = 'banco'

const diary = (session: Session): Database => session.getDefaultInstance('Diario') as Database

async function leggi(session: Session): Promise<Record<string, string>> {
  const sheet = source(foglio)
  const rows = await diary(session).rows({ select: [sheet.nome, sheet.righe], from: [tableOf(sheet)] })
  return Object.fromEntries(rows.map(({ nome, righe }) => [String(nome), String(righe)]))
}

async function scrivi(session: Session, nome: unknown, righe: unknown): Promise<boolean> {
  const database = diary(session)
  const { name: table } = foglio
  const where = [op('=', source(foglio).nome, value(String(nome)))]
  const select = [set('nome', value(String(nome))), set('righe', value(String(righe)))]
  await database.transaction(async () => {
    await database.execute({ qry: { type: 'd', table, where } })
    await database.execute({ qry: { type: 'i', table, select } })
  })
  return true
}

export const banco = cloudPart(Banco, {
  call: {
    leggi: { by: 'everybody', run: leggi },
    scrivi: { by: 'everybody', run: scrivi },
    conserva: {
      by: 'everybody',
      async run(session, picture) {
        if (!(picture instanceof File)) throw new Error('No picture')
        const name = await createFileFromBlob(session, PICTURES, await picture.readContent())
        if (!name) throw new Error('The picture was not kept')
        return (await session.fs.file(`${PICTURES}/${name}`).getPublicUrl()) ?? ''
      },
    },
  },
})
