// The stand-in for the Android push service, and for the one where its senders get their access.

import { generateKeyPairSync, randomUUID } from 'node:crypto'
import { asRecord, isRecord, parseObject } from '../../../common/values'
import { StandIn } from '../standIn'
import type { ServiceRequest, ServiceResponse } from '../standIn'
import { readToken, secondsNow } from './signedToken'

const HOUR = 3600
const MOST_BYTES = 4096
/**
 * Two non-empty parts around one colon, such as "abc:d-1".
 */
const DEVICE = /^[\w-]+:[\w-]+$/
/**
 * The first two names must match as a whole, the others only at their start: "from" and "gcm_id"
 * are reserved, "from_town" isn't.
 */
const RESERVED = /^(from|message_type|gcm.*|google.*)$/
const SCOPE = 'https://www.googleapis.com/auth/firebase.messaging'
const GRANT = 'urn:ietf:params:oauth:grant-type:jwt-bearer'

export interface AndroidMessage {
  project: string
  token: string
  data?: Record<string, string>
  notification?: { title?: string; body?: string }
  android?: { priority?: string }
}

/**
 * A sender first trades a token signed with the project's key for an access token at "/token",
 * then sends messages with it. The maps below link both steps: an access token stands for exactly
 * one project.
 */
export class AndroidPushService extends StandIn {
  /** Devices that have removed the app. */
  readonly gone = new Set<string>()
  /**
   * Made anew for each instance, so a service account from one instance can't sign for another.
   */
  private readonly keys = generateKeyPairSync('rsa', { modulusLength: 2048 })
  private readonly projects = new Set<string>()
  private readonly accesses = new Map<string, string>()

  constructor(private readonly onMessage: (message: AndroidMessage) => void) {
    // The arrow function reads the fields only when a request arrives. By then the constructor has
    // finished and they are set.
    super((request) => (request.path === '/token' ? this.giveAccess(request) : this.takeMessage(request)))
  }

  /** The key of a project, in the form in which the service gives it to the owner. */
  serviceAccount(project: string): string {
    // Without this entry giveAccess refuses the project, even if the signature is right.
    this.projects.add(project)
    // Needs a started server, because the origin contains its port.
    return JSON.stringify({
      type: 'service_account',
      project_id: project,
      client_email: `push@${project}.iam.example`,
      private_key: this.keys.privateKey.export({ type: 'pkcs8', format: 'pem' }),
      token_uri: `${this.origin}/token`,
    })
  }

  private giveAccess({ body }: ServiceRequest): ServiceResponse {
    const form = new URLSearchParams(String(body))
    // With a wrong signature there are no claims. The project then becomes an empty string and the
    // checks below fail.
    const claims = readToken(form.get('assertion') ?? '', this.keys.publicKey)?.claims
    const now = secondsNow()
    const project = /^push@(.+)\.iam\.example$/.exec(String(claims?.iss))?.[1] ?? ''
    // A missing time becomes NaN, for which every comparison is false, so the request is refused.
    // If it is 1000 now, an "iat" of 1060 passes and 1061 doesn't, which leaves room for clocks
    // that differ. The token may be valid for 3600 seconds at most.
    const isRight =
      form.get('grant_type') === GRANT &&
      claims?.scope === SCOPE &&
      claims.aud === `${this.origin}/token` &&
      Number(claims.iat) <= now + 60 &&
      Number(claims.exp) > now &&
      Number(claims.exp) - Number(claims.iat) <= HOUR &&
      this.projects.has(project)
    if (!isRight)
      return { status: 400, body: { error: 'invalid_grant', error_description: 'Invalid JWT Signature.' } }
    const access = randomUUID()
    this.accesses.set(access, project)
    return { status: 200, body: { access_token: access, expires_in: HOUR - 1, token_type: 'Bearer' } }
  }

  /**
   * Checks the address first, then the access, then the message, and answers with the first thing
   * that is wrong. Only a message that passes everything reaches the callback.
   */
  private takeMessage({ method, path, headers, body }: ServiceRequest): ServiceResponse {
    const project = /^\/v1\/projects\/([^/]+)\/messages:send$/.exec(path)?.[1]
    if (!project || method !== 'POST') return refusal(404, 'NOT_FOUND', 'Requested entity was not found.')
    // Without the header an empty string is looked up. It is never a key, since the keys are
    // random UUIDs.
    const owner = this.accesses.get((headers.authorization ?? '').replace('Bearer ', ''))
    if (!owner) return refusal(401, 'UNAUTHENTICATED', 'Request had invalid authentication credentials.')
    if (owner !== project) return refusal(403, 'PERMISSION_DENIED', 'SenderId mismatch', 'SENDER_ID_MISMATCH')
    const content = parseObject(String(body))
    const message = asRecord(asRecord(content).message)
    const invalid = invalidField(message)
    if (invalid) return invalidArgument(invalid)
    const { token, data, notification, android } = message as unknown as AndroidMessage
    // Checked after the fields, so a malformed message to a removed app is reported as malformed.
    if (this.gone.has(token))
      return refusal(404, 'NOT_FOUND', 'Requested entity was not found.', 'UNREGISTERED')
    this.onMessage({ project, token, data, notification, android })
    return { status: 200, body: { name: `projects/${project}/messages/${randomUUID()}` } }
  }
}

/**
 * Gives the path of the first wrong field, or null if there is none. Missing data and settings
 * count as empty records.
 */
function invalidField({ token, data = {}, android = {} }: Record<string, unknown>): string | null {
  if (typeof token !== 'string' || !DEVICE.test(token)) return 'message.token'
  if (!isRecord(data) || !isRecord(android)) return 'message'
  // Values must be strings: { count: 3 } gives "message.data[count]".
  const wrong = Object.entries(data).find(([name, value]) => typeof value !== 'string' || RESERVED.test(name))
  if (wrong) return `message.data[${wrong[0]}]`
  if (JSON.stringify(data).length > MOST_BYTES) return 'message.data'
  return ['HIGH', 'NORMAL', undefined].includes(android.priority as string | undefined)
    ? null
    : 'message.android.priority'
}

function invalidArgument(field: string): ServiceResponse {
  const violation = { field, description: 'Invalid value' }
  return refusal(400, 'INVALID_ARGUMENT', `Invalid value at '${field}'`, undefined, [
    { '@type': 'type.googleapis.com/google.rpc.BadRequest', fieldViolations: [violation] },
  ])
}

function refusal(
  code: number,
  status: string,
  message: string,
  errorCode?: string,
  others: object[] = [],
): ServiceResponse {
  // The detail with the error code comes first. Without a code it is left out, and the list may be
  // empty.
  const own = { '@type': 'type.googleapis.com/google.firebase.fcm.v1.FcmError', errorCode }
  const details = errorCode ? [own, ...others] : others
  return { status: code, body: { error: { code, message, status, details } } }
}
