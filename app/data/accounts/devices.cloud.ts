// The phones that push messages reach, and their users. A phone has one record in each app.

import { asRecord } from '../../../common/values'
import { op, source, tableOf, value } from '../../../runtime'
import type { Session } from '../../../runtime'
import { inTurnOfVisitor, NamedPlaces } from '../../../runtime/cloud'
import * as accounts from '../../tables/accountTables'
import { dbVyk } from '../../tables/dbVyk'
import { perNetwork } from '../../library/limits.cloud'
import { readText } from '../../library/sent'
import { vlTipoLog } from '../../valueLists/app'
import { scriviLog } from '../tenants/scriviLog.cloud'
import { Dispositivo } from './dispositivo'
import { passwordState } from './password.cloud'
import type { Utente } from './utente'

/** The tokens of browsers are long. */
const LONGEST_TOKEN = 2000
const LONGEST_NAME = 200
/** New phones from one network in an hour: those of a whole town, when it comes through one phone company. */
const mayRegister = perNetwork('devices', 5000)
/** Any number of phones may claim to be the same one. They wait for each other here, without the database's connections. */
const turns = new NamedPlaces(1)

/** `sent`: what the phone says of itself. Its user and app aren't taken from there, because the cloud knows them. */
export async function setDispositivoRemota(session: Session, sent: unknown): Promise<boolean> {
  const values = asRecord(sent)
  const DeviceID = readText(values.DeviceID).slice(0, LONGEST_NAME)
  const IDApp = session.appAttiva?.Codice
  // Phones without an id would share one record, and get each other's messages.
  if (!DeviceID || !IDApp) return false
  const [Nome, OS, OSVersione, Lingua] = [values.Nome, values.OS, values.OSVersione, values.Lingua].map(
    (value) => readText(value).slice(0, LONGEST_NAME) || null,
  )
  const TokenNotifiche = readText(values.TokenNotifiche).slice(0, LONGEST_TOKEN) || null
  const database = dbVyk(session)
  const register = (): Promise<boolean> =>
    database.transaction(async () => {
      await database.lock(`dispositivo ${DeviceID}`)
      const IDUtente = await findPresentUser(session)
      const said = { IDUtente, OS, OSVersione, TokenNotifiche, DataUltimaAttivazione: new Date() }
      const known = await Dispositivo.loadCollection(session, { DeviceID, IDApp })
      const [present] = known
      if (present && known.length === 1) {
        Object.assign(present, said, Nome ? { Nome } : {})
        await store(present)
        return true
      }
      await remove(known)
      if (IDUtente) await remove(await Dispositivo.loadCollection(session, { IDUtente, IDApp }))
      const device = new Dispositivo(session, { ...said, IDApp, DeviceID, Nome, Lingua })
      device.inserted = true
      await store(device)
      return true
    })
  try {
    const isKnown = (await Dispositivo.loadCollection(session, { DeviceID, IDApp })).length > 0
    if (!isKnown && !(await mayRegister(session))) return false
    return await inTurnOfVisitor(session, () => turns.run(DeviceID, register))
  } catch (error) {
    const reason = `IDDevice: ${DeviceID} ${String(error)}`
    await scriviLog(session, vlTipoLog.Library, `ERR-setDispositivoRemota() ${IDApp}`, reason)
    return false
  }
}

/**
 * Null for guests, and after a new password. A connected phone still acts for its user for a minute then, but a device that
 * it registers would get his messages for good. A new password waits for the end of the transaction.
 */
async function findPresentUser(session: Session): Promise<string | null> {
  const { visitor, utente } = session
  if (!visitor.user) return null
  const user = source(accounts.Utente)
  const [stored] = await dbVyk(session).rows({
    select: [user.Pwd, user.CambiPwd],
    from: [tableOf(user)],
    where: [op('=', user.Codice, value(visitor.user))],
    locked: true,
  })
  return stored && utente && passwordState(stored) === passwordState(utente) ? visitor.user : null
}

/**
 * A new password signs the user out on all his phones. They get no more of his messages until somebody signs in there
 * again.
 */
export async function leaveDevices({ app: session, Codice: IDUtente }: Utente): Promise<void> {
  for (const device of await Dispositivo.loadCollection(session, { IDUtente })) {
    device.IDUtente = null
    await store(device)
  }
}

async function remove(devices: Iterable<Dispositivo>): Promise<void> {
  for (const device of Array.from(devices)) {
    device.deleted = true
    await store(device)
  }
}

async function store(device: Dispositivo): Promise<void> {
  if (!(await device.save())) throw new Error(device.getDocErrors())
}
