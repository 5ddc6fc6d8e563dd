// The services of the cloud at work. Each operation shows how its code is written.

import { moveFiles } from '../../app/library/files'
import { readText } from '../../app/library/sent'
import { generateUID36 } from '../../common/ids'
import { as, cloudPart, fn, set, source, tableOf, value } from '../../runtime'
import type { Database, File, Session } from '../../runtime'
import { createQRCode, GAC, GM, Gmail, HTMLConverter, Pubsub, RemoteFS } from '../../runtime/cloud'
import { SAMPLE_ACCOUNT } from '../../tools/standIns/google'
import { nota } from './diario'
import { articolo } from './magazzino'
import { Servizi } from './servizi'
import type { Result } from './servizi'

/** The folder in which they are kept. */
const RECEIPTS = 'scontrini'
const RECEIPT = `<style>body{font:14px sans-serif}td:last-child{text-align:right}hr{border:0;border-top:1px dashed}</style>
<h2>La Bottega</h2><p>Ordine 26000042 · 24 dicembre 2026, 20:30</p><hr>
<table width="100%"><tr><td>2 × Margherita</td><td>€ 13,00</td></tr><tr><td>1 × Acqua</td><td>€ 1,50</td></tr>
<tr><td><b>Totale</b></td><td><b>€ 14,50</b></td></tr></table>`

async function shown(file: File): Promise<string> {
  return (await file.getPublicUrl()) ?? ''
}

async function carta(session: Session): Promise<Result> {
  const receipt = await new HTMLConverter(session).convertHTML(RECEIPT, { format: 'A6' })
  await moveFiles(session, receipt, RECEIPTS)
  const address = await shown(session.fs.file(`${RECEIPTS}/${receipt.name()}`))
  return { text: 'Lo scontrino è pronto', address }
}

async function foto(session: Session): Promise<Result> {
  const sign = new GM(session, { width: 300, height: 150, color: '#7a2e1d' })
  sign.fill('white')
  sign.drawCircle(75, 75, 75, 20)
  const name = generateUID36()
  await sign.save(`${name}.png`)
  const small = new GM(session, `${name}.png`)
  small.resize(150)
  small.rotate('white', 90)
  await small.save(`${name}-piccola.png`)
  const { width, height } = (await new GM(session, `${name}-piccola.png`).size()) as Record<string, number>
  const picture = await shown(session.fs.file(`${name}-piccola.png`))
  return { text: `Più piccola e girata: ${width} × ${height}`, picture }
}

async function codice(session: Session): Promise<Result> {
  const file = await createQRCode(session, 'Ordine 26000042', `${generateUID36()}.png`)
  return { text: 'Il codice dell’ordine', picture: await shown(file) }
}

async function messaggio(session: Session): Promise<Result> {
  const port = Number(process.env.REDIS_PORT)
  const description = { topic: 'bottega', port }
  const [kitchen, till] = ['cucina', 'cassa'].map(
    (id) => new Pubsub({ app: session }, { id, ...description }),
  )
  const heard = new Promise<unknown>((done) => {
    kitchen!.onMessage = (_id, message) => done(message)
  })
  try {
    await Promise.all([kitchen!.connect(), till!.connect()])
    await till!.sendMessage('due margherite')
    return { text: `La cucina ha sentito: ${String(await heard)}` }
  } finally {
    await Promise.all([kitchen!.close(), till!.close()])
  }
}

const { clientId, clientSecret } = SAMPLE_ACCOUNT

async function documento(session: Session): Promise<Result> {
  const address = new GAC(session, { clientId, clientSecret }).generateAuthURL()
  return { text: 'Manca solo il tuo consenso', address }
}

async function compila(session: Session, code: unknown, state: unknown): Promise<Result> {
  const client = new GAC(session, { clientId, clientSecret })
  await client.generateToken(readText(code), readText(state))
  const file = session.fs.file(`${generateUID36()}.txt`)
  await client.exec({ load: 'Scontrino', save: 'Ordine 42', set: { totale: '14,50' }, export: file })
  return { text: 'Il documento è compilato', address: await shown(file) }
}

async function posta(session: Session): Promise<Result> {
  const mailbox = new Gmail(session, { clientId, clientSecret })
  // The mailbox is the shop's own, so the cloud agrees for it. The stand-in's page has one link.
  const page = await (await fetch(mailbox.generateAuthURL())).text()
  const { searchParams } = new URL(/href="([^"]+)"/.exec(page)![1]!.replaceAll('&amp;', '&'))
  await mailbox.generateToken(searchParams.get('code')!, searchParams.get('state')!)
  const question = await mailbox.getMessage('m1')
  const answer = mailbox.gmailNewMessage({
    threadId: question.threadId,
    from: 'bottega@example.com',
    fromName: 'La Bottega',
    subject: `Re: ${question.subject}`,
    body: 'Sì, fino alle 22.',
  })
  answer.addTo(question.fromName, question.from)
  await answer.send()
  return { text: `Risposto a «${question.subject}»` }
}

/** The store is in another house. `npm run connector` plays the program there. */
async function magazzino(session: Session): Promise<Result> {
  const stock = source(articolo)
  const rows = await (session.getDefaultInstance('Magazzino') as Database).rows({
    select: [stock.nome, stock.scorta],
    from: [tableOf(stock)],
    order: [stock.nome],
  })
  const prices = new RemoteFS(session, 'magazzino://listini').file('oggi.csv')
  const file = session.fs.file(`${generateUID36()}.txt`)
  await prices.put(file)
  return {
    text: rows.map(({ nome, scorta }) => `${String(nome)}: ${String(scorta)}`).join('\n'),
    address: await shown(file),
  }
}

async function diario(session: Session): Promise<Result> {
  const database = session.getDefaultInstance('Diario') as Database
  const note = source(nota)
  await database.execute({ qry: { type: 'i', table: nota.name, select: [set('testo', value('Aperto'))] } })
  const [row] = await database.rows({
    select: [as(fn('count', note.numero), 'righe')],
    from: [tableOf(note)],
  })
  return { text: `Righe nel diario: ${String(row?.righe)}` }
}

const everybody = (run: (session: Session) => Promise<Result>) => ({ by: 'everybody', run }) as const

export const servizi = cloudPart(Servizi, {
  call: {
    carta: everybody(carta),
    foto: everybody(foto),
    codice: everybody(codice),
    messaggio: everybody(messaggio),
    documento: everybody(documento),
    compila: { by: 'everybody', run: compila },
    posta: everybody(posta),
    magazzino: everybody(magazzino),
    diario: everybody(diario),
  },
})
