// Finds out who somebody is: by his password, or by the key that his phone has in its place. Rights name what the visitor's
// facts say of him.

import { scrypt } from 'node:crypto'
import { promisify } from 'node:util'
import { plainText } from '../../../common/texts'
import { cloudPart, createSalt, findByKey, hashPassword, joinCloud } from '../../../runtime'
import type { Database, Session } from '../../../runtime'
import { forNetwork, giveBack, mayUse } from '../../../runtime/cloud'
import type { Admission, Login } from '../../../runtime/cloud'
import { TOWN } from './firstShops.cloud'
import { Person } from './signIn'
import { bottega } from './tables'

/**
 * Adds the sample's facts to the runtime's type. Rules in other cloud parts name them: `{ town:
 * 'town' }` compares a row's town with the visitor's, and `{ seller: 'user' }` its seller with his
 * login.
 */
declare module '../../../runtime/session/visitor' {
  interface VisitorFacts {
    user: string
    town: string
  }
}

/** So often somebody may register or guess from one network. */
const TRIES = 50
/**
 * `countTry` and `giveBack` have to use the same window and the same limit, or a returned try
 * would not belong to the one that was counted.
 */
const WINDOW = { minutes: 15 }
const HASH_BYTES = 32

const database = (session: Session) => session.getDefaultInstance(bottega.name) as Database

const derive = promisify<string, string, number, Buffer>(scrypt)

/**
 * Gives salt and hash in one text with a space between them. Base64 has no spaces, so `signIn` can
 * split it there to get the salt back. Without a given salt each call makes a new one, so equal
 * passwords are stored differently.
 */
export async function hashOf(password: string, salt = createSalt()): Promise<string> {
  return `${salt} ${(await derive(password, salt, HASH_BYTES)).toString('base64')}`
}

/** Ends with the password. */
function keyOf({ application }: Session, { login, password }: Person): Promise<string> {
  // `password` is the stored hash here, not what somebody typed. The key can be calculated again
  // at any time and needs no column of its own, and a new hash makes the old key worthless.
  return hashPassword(`${login} ${password}`, application.cloudServices.cipherKey)
}

function welcome(session: Session, person: Person): Promise<string> {
  session.visitor = { user: person.login!, town: person.town! }
  return keyOf(session, person)
}

async function countTry(session: Session): Promise<void> {
  // Stands before any lookup or hashing, so that unsuccessful attempts cost a try as well.
  if (!(await mayUse(session, database(session), forNetwork(session, 'sign-in', TRIES), WINDOW)))
    throw new Error('Troppi tentativi: riprova tra qualche minuto')
}

async function register(session: Session, login: string, password: string): Promise<string | null> {
  await countTry(session)
  // An empty login or password and a name already taken look the same to the caller: null.
  if (!login || !password || (await findByKey(Person, session, login))) return null
  const person = new Person(session, { login, password: await hashOf(password), town: TOWN })
  // Marks the document as a new row, so that saving inserts it.
  person.inserted = true
  return (await person.save()) ? welcome(session, person) : null
}

async function signIn(session: Session, login: string, password: string): Promise<string | null> {
  await countTry(session)
  const person = await findByKey(Person, session, login)
  const [salt] = person?.password?.split(' ') ?? []
  // Hashes the typed password with the stored salt, as only the same salt gives the same text. For
  // an unknown login the first condition ends it without hashing.
  if (!person || (await hashOf(password, salt)) !== person.password) return null
  // A successful sign-in doesn't use up a try, so many people behind one network can come in. A
  // registration keeps its try.
  await giveBack(session, database(session), forNetwork(session, 'sign-in', TRIES), WINDOW)
  return welcome(session, person)
}

/**
 * Open to everybody, because nobody has an identity before these calls. `textsOf` is defined
 * further down, which works since it is first needed when a call arrives.
 */
export const people = cloudPart(Person, {
  call: {
    register: { by: 'everybody', run: (session, ...sent) => register(session, ...textsOf(sent)) },
    signIn: { by: 'everybody', run: (session, ...sent) => signIn(session, ...textsOf(sent)) },
  },
})

/** Phones can send anything. */
const textsOf = ([login, password]: unknown[]): [string, string] => [plainText(login), plainText(password)]

/** What the phone says of itself is only a claim. */
export async function identify(
  session: Session,
  { login, key }: Readonly<Record<string, unknown>>,
): Promise<void> {
  // A claim without a login asks the database nothing and makes a guest.
  const person = login ? await findByKey(Person, session, plainText(login)) : null
  // The key is calculated anew from the stored row and compared. A missing or foreign key leaves
  // the visitor without facts, so rules that ask for `user` or `town` find none.
  if (person && (await keyOf(session, person)) === key) await welcome(session, person)
  else session.visitor = {}
}

/** A program brings name and password with each request. */
export async function admitProgram(session: Session, login: Login | undefined): Promise<Admission> {
  joinCloud(session, {})
  // Without a login the request is admitted, but as nobody in particular. With one it goes through
  // `signIn` above, so wrong passwords count as tries here, too.
  const isKnown = !login || (await Person.signIn(session, login.name, login.password))
  return isKnown ? 'admitted' : 'refused'
}
