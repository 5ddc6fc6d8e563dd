// Answers programs that nobody here wrote. They speak OData, version 4.0, and get documents as their visitor may have them.

import type { HostRequest } from '../../../common/protocol'
import type { WebApiAnswer } from '../../documents/rights'
import { mustLog, textForOthers, toError, withoutOrigin } from '../../errors/exceptions'
import { StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import { admit } from './admission'
import { Asked } from './asked'
import { withKeySteps } from './askedResource'
import { callOperation, deleteDocument, insertDocument, updateDocument } from './documentChanges'
import { answerChildren, answerCount, answerDocument, answerSet, answerTable } from './documentLoads'
import { describeService } from './metadata'
import { findSet, openClasses, SERVICE } from './openClasses'
import type { OpenClass } from './openClasses'
import { serviceError, ServiceError } from './serviceErrors'

/**
 * Turns one HTTP request into one answer: answerWebApi sends what answer returns, and answer turns
 * whatever is thrown on the way into an answer as well. The request is parsed and its class found
 * before the visitor is admitted; then the class's hook sees the request, the work is done, and a
 * second hook may replace the result. Path and method decide on the work: an operation, a load, or
 * a change of one document. Only the description of the service and OPTIONS are answered without
 * admission.
 */
const LOGIN = { 'www-authenticate': `Basic realm="${SERVICE}", charset="UTF-8"` }
const READING: ReadonlySet<string> = new Set(['GET', 'HEAD'])
const CHANGING: ReadonlySet<string> = new Set(['PUT', 'PATCH', 'DELETE'])
const METHODS = [...READING, 'OPTIONS', 'POST', ...CHANGING].join(', ')

export async function answerWebApi(session: Session, request: HostRequest): Promise<void> {
  // A string goes out as it is, an object as JSON, and a missing body as empty text. The answer's
  // own headers come last, so they win over those set here.
  const { status, body, headers } = await answer(session, request)
  const isText = typeof body === 'string'
  session.sendResponse(status, isText ? body : body ? JSON.stringify(body) : '', {
    'odata-version': '4.0',
    'cache-control': 'no-store',
    ...(body !== undefined && !isText && { 'content-type': 'application/json' }),
    ...headers,
  })
}

async function answer(session: Session, request: HostRequest): Promise<WebApiAnswer> {
  // Whoever has named nobody is asked for a password, where one could help.
  let isNamed = true
  // Parsing belongs inside the try, so that a malformed address also gets a proper error as its
  // answer.
  try {
    const asked = new Asked(session, request)
    const { headers, names } = asked
    const [name = '', operation] = names
    if (asked.method === 'OPTIONS') return { status: 204, headers: { allow: METHODS } }
    if (name === '' || name.startsWith('$')) return describe(asked)
    // Comes before admission: a class without a service is refused with 403 even to strangers, who
    // aren't asked for a name in vain.
    const open = findSet(session.application, name)
    asked.mustBeReadable()
    // Set before admission, so that a refusal there can already be in the program's language.
    session.device.language = headers['accept-language']
    session.locale.setLanguage(headers['accept-language'])
    isNamed = await admit(session, headers.authorization)
    await open.rights.onRequest?.(session, request.asked!)
    // Without await here, a rejected promise would leave the function past the catch.
    const done = await (operation === undefined
      ? answerFor(asked, open)
      : callOperation(asked, open, operation))
    // A hook that returns nothing leaves the answer as it was.
    return (await open.rights.onAnswer?.(session, done)) ?? done
  } catch (thrown) {
    return failure(session, toError(thrown), isNamed)
  }
}

/** What the service offers. */
function describe({ method, resource, root, session }: Asked): WebApiAnswer {
  const { name } = resource
  // The root has an empty name, so there the error names the method instead: a POST to it reports
  // POST, while /$batch reports $batch.
  if (!READING.has(method) || !['', '$metadata'].includes(name))
    throw serviceError('notImplemented', name || method)
  const { application } = session
  if (name !== '') {
    const headers = { 'content-type': 'application/xml; charset=utf-8' }
    return { status: 200, body: describeService(application), headers }
  }
  const sets = [...openClasses(application).values()].filter(({ isSet }) => isSet)
  const value = sets.map((open) => ({ name: open.name, kind: 'EntitySet', url: open.name }))
  return { status: 200, body: { '@odata.context': `${root}/$metadata`, value } }
}

function answerFor(asked: Asked, open: OpenClass): Promise<WebApiAnswer> {
  const { method } = asked
  const [step] = asked.resource.below
  // A step counts as a key unless it begins with $, contains a dot or names an operation of the
  // class. So /Comanda/Numero is read as the key Numero and refused as a bad value for Codice.
  const isKey = step !== undefined && !/^\$|\./.test(step) && !Object.hasOwn(open.operations, step)
  // Takes as many steps as the class has keys. The resource is replaced in asked, so it must be
  // read again below, where the steps that remain follow the key.
  if (asked.resource.key === undefined && isKey)
    asked.resource = withKeySteps(asked.resource, open.keys.length)
  const { resource } = asked
  const [next, ...more] = resource.below
  // Some programs write the name of an operation with its namespace, others without.
  if (next?.includes('.') || (method === 'POST' && next))
    return callOperation(asked, open, next.split('.').at(-1)!)
  if (more.length > 0) throw serviceError('notImplemented', more[0]!)
  if (READING.has(method)) return read(asked, open, next)
  if (method === 'POST') return insertDocument(asked, open)
  // Stops changes to a list of children, and methods such as TRACE, before the key is looked at.
  if (!CHANGING.has(method) || next !== undefined) throw serviceError('notImplemented', method)
  // PUT, PATCH and DELETE need a key, so no request can change or delete a whole set at once.
  if (resource.key === undefined) throw serviceError('unknownError')
  return method === 'DELETE' ? deleteDocument(asked, open) : updateDocument(asked, open)
}

function read(asked: Asked, open: OpenClass, next: string | undefined): Promise<WebApiAnswer> {
  const { method, resource, hasBody } = asked
  const { key } = resource
  if (!open.rights.load) throw serviceError('notAllowedMethod', method)
  if (hasBody) throw serviceError('unexpectedBody')
  // Must precede the refusal of other steps with $. Under a key, $count isn't answered and falls
  // through to it.
  if (next === '$count' && key === undefined) return answerCount(asked, open)
  if (next?.startsWith('$')) throw serviceError('notImplemented', next)
  if (next !== undefined) return answerChildren(asked, open, next)
  if (key !== undefined) return answerDocument(asked, open)
  return asked.isTable ? answerTable(asked, open) : answerSet(asked, open)
}

function failure(session: Session, error: Error, isNamed: boolean): WebApiAnswer {
  const { application, logId: sid } = session
  const isKnown = error instanceof StatusError
  const status = isKnown ? error.status : 500
  // Known errors are meant for the program and aren't logged; others become 500 and leave their
  // stack in the log if mustLog wants them.
  if (!isKnown && mustLog(error))
    application.log('WARN', `Web API: ${error.message}`, undefined, { sid, stack: error.stack })
  // A 403 turns into 401 only if the visitor gave no name and the error isn't the API's own, as
  // then another visitor might have the right.
  const asksForLogin = status === 401 || (status === 403 && !isNamed && !(error instanceof ServiceError))
  const code = error instanceof ServiceError ? error.code : -1
  // The code is sent as text. For 429 and 503 the program is told to wait 60 seconds.
  return {
    status: asksForLogin ? 401 : status,
    body: { error: { code: String(code), message: withoutOrigin(textForOthers(error)) } },
    headers: asksForLogin ? LOGIN : status === 429 || status === 503 ? { 'retry-after': '60' } : {},
  }
}
