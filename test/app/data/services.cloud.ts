// The services of the cloud at work. Each operation shows how its code is written.

import { generateUID36 } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { as, cloudPart, File, fn, set, source, tableOf, value } from '../../../runtime'
import type { Database, Session } from '../../../runtime'
import { createQRCode, GAC, GM, Gmail, HTMLConverter, Pubsub, RemoteFS } from '../../../runtime/cloud'
import { SAMPLE_ACCOUNT } from '../../../tools/standIns/google'
import { diary as diaryDatabase, note } from './diary'
import { CloudServices } from './services'
import type { Result } from './services'
import { articolo, magazzino } from './stock'

const RECEIPT = `<style>body{font:14px sans-serif}td:last-child{text-align:right}hr{border:0;border-top:1px dashed}</style>
<h2>La Bottega</h2><p>Ordine 26000042 · 24 dicembre 2026, 20:30</p><hr>
<table width="100%"><tr><td>2 × Margherita</td><td>€ 13,00</td></tr><tr><td>1 × Acqua</td><td>€ 1,50</td></tr>
<tr><td><b>Totale</b></td><td><b>€ 14,50</b></td></tr></table>`

/**
 * Gives an empty text for a file without a public address, so that the results keep their type.
 */
async function shown(file: File): Promise<string> {
  return (await file.getPublicUrl()) ?? ''
}

async function receipt(session: Session): Promise<Result> {
  const outputFile = session.fs.file(`${generateUID36()}.pdf`)
  // The conversion writes into `outputFile`, so it has to end before the address of that file is
  // handed out.
  await new HTMLConverter(session).convertHTML(RECEIPT, { format: 'A6', outputFile })
  return { text: 'Lo scontrino è pronto', address: await shown(outputFile) }
}

async function photo(session: Session): Promise<Result> {
  const sign = new GM(session, { width: 300, height: 150, color: '#7a2e1d' })
  sign.fill('white')
  // Centre and a point of the rim: from (75, 75) to (75, 20) makes a radius of 55, which fits into
  // the height of 150.
  sign.drawCircle(75, 75, 75, 20)
  const name = generateUID36()
  await sign.save(`${name}.png`)
  // The second picture is read from the first one's file, so that has to be saved before. Resizing
  // to a width of 150 turns 300 × 150 into 150 × 75, and the quarter turn makes 75 × 150 of it.
  const small = new GM(session, `${name}.png`)
  small.resize(150)
  small.rotate('white', 90)
  await small.save(`${name}-piccola.png`)
  // Measures the stored file instead of calculating, so the text tells what really came out.
  const { width, height } = (await new GM(session, `${name}-piccola.png`).size()) as Record<string, number>
  const picture = await shown(session.fs.file(`${name}-piccola.png`))
  return { text: `Più piccola e girata: ${width} × ${height}`, picture }
}

async function code(session: Session): Promise<Result> {
  const file = await createQRCode(session, 'Ordine 26000042', `${generateUID36()}.png`)
  return { text: 'Il codice dell’ordine', picture: await shown(file) }
}

async function message(session: Session): Promise<Result> {
  // A missing variable gives NaN and an empty one 0. Both are falsy, so they end here with a hint
  // instead of at a failing connection.
  const port = Number(process.env.REDIS_PORT)
  if (!port) throw new Error('La cucina sente solo con `npm run sample`, che avvia Redis')
  const description = { topic: 'bottega', port }
  // Both ends share topic and port and differ by their `id`.
  const [kitchen, till] = ['cucina', 'cassa'].map(
    (id) => new Pubsub({ app: session }, { id, ...description }),
  )
  // The handler is in place before anybody connects, and the till sends after both connections
  // stand. In another order the kitchen could miss the message.
  const heard = new Promise<unknown>((done) => {
    kitchen!.onMessage = (_id, message) => done(message)
  })
  try {
    await Promise.all([kitchen!.connect(), till!.connect()])
    await till!.sendMessage('due margherite')
    return { text: `La cucina ha sentito: ${String(await heard)}` }
  } finally {
    // Runs after a failure, too, so that no connection stays open behind a button that didn't
    // work.
    await Promise.all([kitchen!.close(), till!.close()])
  }
}

/**
 * The operations that need somebody's consent, `document`, `fill` and `mail`, all present
 * themselves with this one account.
 */
const { clientId, clientSecret } = SAMPLE_ACCOUNT

/**
 * First half of a pair: it gives the address where the visitor consents. He comes back with a code
 * and a state, which the phone passes to `fill`.
 */
async function document(session: Session): Promise<Result> {
  const address = new GAC(session, { clientId, clientSecret }).generateAuthURL()
  return { text: 'Manca solo il tuo consenso', address }
}

async function fill(session: Session, answer: unknown, state: unknown): Promise<Result> {
  // A new client, because nothing of the one in `document` is kept here between the two calls. The
  // token made from code and state has to be there before `exec` can work on documents.
  const client = new GAC(session, { clientId, clientSecret })
  await client.generateToken(plainText(answer), plainText(state))
  const file = session.fs.file(`${generateUID36()}.txt`)
  // Takes the document `Scontrino` as the pattern, saves the result as `Ordine 42` with the total
  // put in, and exports it to `file`, whose address is given afterwards.
  await client.exec({ load: 'Scontrino', save: 'Ordine 42', set: { totale: '14,50' }, export: file })
  return { text: 'Il documento è compilato', address: await shown(file) }
}

async function mail(session: Session): Promise<Result> {
  const mailbox = new Gmail(session, { clientId, clientSecret })
  // The mailbox is the shop's own, so the cloud agrees for it. The stand-in's page has one link.
  const page = await (await fetch(mailbox.generateAuthURL())).text()
  // In HTML the link's `&` is written `&amp;`. Without turning it back, `?code=1&amp;state=2`
  // would have a parameter named `amp;state`, and `state` would be null.
  const { searchParams } = new URL(/href="([^"]+)"/.exec(page)![1]!.replaceAll('&amp;', '&'))
  await mailbox.generateToken(searchParams.get('code')!, searchParams.get('state')!)
  const question = await mailbox.getMessage('m1')
  // With the question's `threadId` the answer joins the same conversation. The receiver is added
  // separately, before sending.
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
async function stock(session: Session): Promise<Result> {
  const { nome, scorta } = source(articolo)
  const rows = await (session.getDefaultInstance(magazzino.name) as Database).rows({
    select: [nome, scorta],
    from: [tableOf(source(articolo))],
    order: [nome],
  })
  // The price list lies in the store's own file system. It is copied to a file of the session,
  // because that is the one whose address the visitor gets.
  const prices = new RemoteFS(session, 'magazzino://listini').file('oggi.csv')
  const file = session.fs.file(`${generateUID36()}.txt`)
  await prices.put(file)
  return {
    text: rows.map((row) => `${String(row.nome)}: ${String(row.scorta)}`).join('\n'),
    address: await shown(file),
  }
}

async function diary(session: Session): Promise<Result> {
  const database = session.getDefaultInstance(diaryDatabase.name) as Database
  // `number` is left out, since its type `ai` lets the database count it. `text` must not be null
  // and has to be given.
  await database.execute({ qry: { type: 'i', table: note.name, select: [set('text', value('Aperto'))] } })
  // A count without groups gives one row. As each press adds a note first, an empty table answers
  // 1 to the first press.
  const [row] = await database.rows({
    select: [as(fn('count', source(note).number), 'notes')],
    from: [tableOf(source(note))],
  })
  return { text: `Righe nel diario: ${String(row?.notes)}` }
}

/**
 * For operations that need nothing but the session. `fill` and `weigh` take arguments and are
 * written out below. `as const` keeps `by` the literal 'everybody', which would otherwise widen to
 * `string`.
 */
const everybody = (run: (session: Session) => Promise<Result>) => ({ by: 'everybody', run }) as const

export const services = cloudPart(CloudServices, {
  call: {
    receipt: everybody(receipt),
    photo: everybody(photo),
    code: everybody(code),
    message: everybody(message),
    document: everybody(document),
    fill: { by: 'everybody', run: fill },
    mail: everybody(mail),
    stock: everybody(stock),
    diary: everybody(diary),
    weigh: {
      by: 'everybody',
      run(_session, file) {
        // The argument comes from outside as `unknown`. The check also tells TypeScript that
        // `length()` exists.
        if (!(file instanceof File)) throw new Error('No file')
        return file.length()
      },
    },
  },
})
