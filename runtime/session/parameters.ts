// App parameters: named texts that all sessions of the process share. They come from the hosting process or from the
// native shell; an app may change them too.

import { msgTypeMap } from '../../common/hostProtocol'
import type { ParameterChange } from '../../common/hostProtocol'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import type { Application } from '../application/application'
import type { Session } from './session'
import { inBackground } from '../errors/inBackground'

const COOKIE = 'app_params'
const COOKIE_DAYS = 100_000
/** So ends the name of a parameter that has the address of an outside service's script. */
const SCRIPT = 'ScriptUrl'

/** What a change of the runtime's own parameters does. Those without a routine are read whenever they are needed. */
const SYSTEM_PARAMETERS: ReadonlyMap<string, ((session: Session, value: string) => unknown) | null> = new Map(
  [
    ['syncServerUrl', moveChannel],
    [
      'analyticsServerUrl',
      ({ analytics }, value) => analytics && Object.assign(analytics, { serverUrl: value }),
    ],
    ['enableDtt', (session, value) => showLive(session, value === session.id)],
    ['enableDttTrace', null],
    ['trackCodeLine', null],
    ['logDttQueries', null],
    ['filterDttTrace', null],
    ['gmapKey', showToWidgets],
    ['stripePublicKey', showToWidgets],
  ],
)

/** Takes the parameters that the native shell keeps in a cookie. */
export function readParameters(session: Session): void {
  const { application, cookies } = session
  const text = cookies[COOKIE]
  if (typeof text !== 'string') return
  try {
    application.params = readTexts(JSON.parse(text))
    const { enableDtt } = application.params
    if (enableDtt) inBackground(session, () => showLive(session, enableDtt === session.id))
  } catch (error) {
    // The parameters themselves may hold keys, so the message leaves them out.
    application.log('WARN', `Unable to read app parameters: ${String(error)}`)
  }
}

/** On the cloud the hosting process decides. The new value counts once that process has sent it back. */
export function setParameter(session: Session, name: string, value: string): void {
  const { application, id: sid } = session
  const old = application.params[name]
  // A host that missed the value the first time gets it now, so it is sent even when nothing has changed.
  if (!application.isOffline()) {
    const change = { sid, appid: application.id, par: name, old, new: value }
    application.sendToHost({ type: msgTypeMap.changedAppParam, cnt: change })
    return
  }
  if (old === value) return
  application.params[name] = value
  session.setCookie(COOKIE, JSON.stringify(application.params), { exdays: COOKIE_DAYS })
  fireParameterChange(session, name, old, value)
}

/** The hosting process has changed a parameter, for every session. */
export function takeHostParameter(application: Application, { par, new: value }: ParameterChange): void {
  const old = application.params[par]
  if (old === value) return
  application.params[par] = value
  for (const session of application.sessionMap.values()) fireParameterChange(session, par, old, value)
}

/** Takes a parameter that the native shell has changed. On the cloud only the hosting process may do that. */
export function takeShellParameter(session: Session, content: unknown): void {
  if (!isRecord(content) || typeof content.par !== 'string') return
  const { params } = session.application
  const old = typeof content.old === 'string' ? content.old : params[content.par]
  const value = plainText(content.new ?? '')
  if (old === value) return
  params[content.par] = value
  fireParameterChange(session, content.par, old, value)
}

/** Widgets load the scripts of outside services when they are first shown, and find keys and addresses in the theme. */
export function widgetParameters({ params }: Application): Record<string, string> {
  const scripts = Object.entries(params).filter(([name]) => name.endsWith(SCRIPT))
  const { gmapKey = '', stripePublicKey = '' } = params
  return { gmapKey: `key=${gmapKey}`, stripePublicKey, ...Object.fromEntries(scripts) }
}

function showToWidgets(session: Session): void {
  Object.assign(session.theme, widgetParameters(session.application))
  session.updateTheme({})
}

function fireParameterChange(session: Session, name: string, old: string | undefined, value: string): void {
  // A phone whose first start had no network gets them late.
  if (name.endsWith(SCRIPT)) showToWidgets(session)
  inBackground(session, () =>
    SYSTEM_PARAMETERS.has(name)
      ? SYSTEM_PARAMETERS.get(name)?.(session, value)
      : session.onParameterChange?.(name, old, value),
  )
}

/** Events hold what people type, so only a page shows this, and only its own. */
export function showLive(session: Session, isWanted: boolean): Promise<void> | undefined {
  if (!session.runsLocally()) return undefined
  return session.dttobj.showLive(isWanted ? (record) => session.proxy?.sendDTT?.(record) : undefined)
}

/** An open channel connects to the new server. */
function moveChannel({ sync }: Session, serverUrl: string): void {
  if (!sync?.enabled) return
  sync.enabled = false
  sync.serverUrl = serverUrl
  sync.enabled = true
}

function readTexts(content: unknown): Record<string, string> {
  if (!isRecord(content)) throw new Error('not a record')
  return Object.fromEntries(Object.entries(content).map(([name, value]) => [name, plainText(value)]))
}
