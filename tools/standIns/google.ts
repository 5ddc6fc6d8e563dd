// The stand-in for Google's services: a page on which somebody agrees, and then his documents and his mailbox. Like the
// real ones it takes each code once, and gives the token for later days only with the first answer.

import { randomUUID } from 'node:crypto'
import { parseObject } from '../../common/values'
import { StandIn } from './standIn'
import type { ServiceRequest, ServiceResponse } from './standIn'

export interface GoogleAccount {
  readonly clientId: string
  readonly clientSecret: string
  /** What the mailbox holds, as the service describes it. */
  readonly messages: readonly Readonly<Record<string, unknown>>[]
  /** The contents of attachments by their ids, in base64 for addresses. */
  readonly attachments: Readonly<Record<string, string>>
}

/**
 * Plays the whole sign-in and the calls after it. The consent page issues a code, the token path
 * swaps it for an access token, and that token opens scripts, documents and mailbox. Codes, tokens
 * and documents live in the constructor's variables, so each instance starts without any. A
 * document can be read only after a script call has made it.
 */
export class GoogleService extends StandIn {
  /** The mails that were sent, as they travel. */
  readonly sent: string[] = []

  constructor(account: GoogleAccount) {
    /** With the address to which each was sent. */
    const codes = new Map<string, string>()
    // Nothing removes a token, so it works as long as the instance does. The expires_in of the
    // answer is only information for the client.
    const tokens = new Set<string>()
    // One for the whole instance: each code that is exchanged brings the same refresh token.
    const refreshToken = randomUUID()
    const documents = new Map<string, string>()

    const grant = (): Record<string, unknown> => {
      const access_token = randomUUID()
      tokens.add(access_token)
      return { access_token, expires_in: 3599, token_type: 'Bearer' }
    }
    const agree = ({ query }: ServiceRequest): ServiceResponse => {
      if (query.get('client_id') !== account.clientId) return refused(401, 'The OAuth client was not found.')
      const code = randomUUID()
      // Has to be a complete address, because new URL throws on anything else. It is kept with the
      // code, since the exchange must name the same one.
      const address = query.get('redirect_uri')!
      codes.set(code, address)
      const back = new URL(address)
      // Setting the parameters through the URL keeps a query that the address already has, and
      // encodes the state.
      back.searchParams.set('code', code)
      back.searchParams.set('state', query.get('state') ?? '')
      // Inside an HTML attribute, the & between code and state has to be written as an entity.
      const link = back.href.replaceAll('&', '&amp;')
      return { status: 200, headers: { 'content-type': 'text/html' }, body: `<a href="${link}">Consenti</a>` }
    }
    const token = ({ body }: ServiceRequest): ServiceResponse => {
      const fields = new URLSearchParams(String(body))
      if (
        fields.get('client_id') !== account.clientId ||
        fields.get('client_secret') !== account.clientSecret
      )
        return { status: 401, body: { error: 'invalid_client', error_description: 'Unauthorized' } }
      // Decided before any code is looked at, since such a request carries none. The answer has a
      // new access token but no refresh token.
      if (fields.get('grant_type') === 'refresh_token')
        return fields.get('refresh_token') === refreshToken
          ? { status: 200, body: grant() }
          : { status: 400, body: { error: 'invalid_grant', error_description: 'Bad Request' } }
      const code = fields.get('code') ?? ''
      const address = codes.get(code)
      // The code is gone before the checks that follow, so an exchange with the wrong redirect_uri
      // uses it up too. A second try then gets invalid_grant.
      codes.delete(code)
      if (address === undefined)
        return { status: 400, body: { error: 'invalid_grant', error_description: 'Malformed auth code.' } }
      if (address !== fields.get('redirect_uri'))
        return { status: 400, body: { error: 'redirect_uri_mismatch', error_description: 'Bad Request' } }
      return { status: 200, body: { ...grant(), refresh_token: refreshToken } }
    }
    // A failing script also answers with status 200. The caller must look for error or response in
    // the body.
    const runScript = ({ body }: ServiceRequest): ServiceResponse => {
      const { parameters = [] } = parseObject(String(body)) as { parameters?: Record<string, unknown>[] }
      // Only the first parameter counts. Without parameters, request is undefined and ends in the
      // same fault as an unknown template.
      const [request] = parameters
      if (request?.templateName !== 'Scontrino') {
        const place = { function: 'exec', lineNumber: 12 }
        const fault = { errorMessage: 'No such template', scriptStackTraceElements: [place] }
        return { status: 200, body: { done: true, error: { code: 3, details: [fault] } } }
      }
      const id = randomUUID()
      documents.set(id, JSON.stringify(request.set ?? {}))
      return { status: 200, body: { done: true, response: { result: { id } } } }
    }
    const readDocument = ({ path, query }: ServiceRequest): ServiceResponse => {
      // "/drive/v3/files/abc/export" splits into "", "drive", "v3", "files", "abc" and "export",
      // so the id has index 4.
      const id = path.split('/')[4] ?? ''
      const text = documents.get(id)
      if (text === undefined) return refused(404, `File not found: ${id}.`)
      // The exported bytes begin with the requested type, followed by the stored values as JSON,
      // so they show both what was asked for and what was filled in.
      if (path.endsWith('/export'))
        return { status: 200, body: Buffer.from(`${query.get('mimeType')} ${text}`) }
      return { status: 200, body: { webViewLink: `https://docs.example/${id}` } }
    }
    const mailbox = ({ method, path, body }: ServiceRequest): ServiceResponse => {
      // "messages/m1/attachments/photo" gives the kind, the id m1, the part and the attachment.
      // Shorter paths leave the later ones empty or undefined.
      const [kind, id = '', part, attachment = ''] = path.replace('/gmail/v1/users/me/', '').split('/')
      if (kind !== 'messages') return refused(404, 'Requested entity was not found.')
      // Must come before the search by id, which would take "send" for the id of an unknown
      // message.
      if (method === 'POST' && id === 'send') {
        const { raw } = parseObject(String(body)) as { raw?: string }
        this.sent.push(Buffer.from(String(raw), 'base64url').toString())
        return { status: 200, body: { id: randomUUID(), labelIds: ['SENT'] } }
      }
      // The list holds ids only, so a client has to fetch each message by itself.
      if (!id)
        return { status: 200, body: { messages: account.messages.map((message) => ({ id: message.id })) } }
      const message = account.messages.find((known) => known.id === id)
      if (!message) return refused(404, 'Requested entity was not found.')
      return part === 'attachments'
        ? { status: 200, body: { data: account.attachments[attachment] } }
        : { status: 200, body: message }
    }

    // The handlers above are made before super, which needs them. This works because mailbox
    // touches this.sent only when a request arrives, and by then the field exists.
    super((request) => {
      const { path, headers } = request
      if (path === '/page/consent') return agree(request)
      if (path === '/token') return token(request)
      // Consent and token are served above this check, because a client has no access token yet
      // when it calls them. What is neither a script nor a drive path goes to mailbox, which
      // answers 404 for everything but messages.
      if (!tokens.has(/^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? ''))
        return refused(401, 'Request had invalid authentication credentials.')
      if (path.startsWith('/v1/scripts/')) return runScript(request)
      return path.startsWith('/drive/') ? readDocument(request) : mailbox(request)
    })
  }
}

/**
 * Here error is an object with a code and a message. The token path has its own form, in which
 * error is a plain word such as invalid_grant.
 */
function refused(code: number, message: string): ServiceResponse {
  return { status: code, body: { error: { code, message } } }
}

/** The settings with which the server finds the service. */
export function googleSettings({ origin }: StandIn): Record<string, string> {
  // Consent and token are full addresses. The other two are the bare origin, since the handler
  // compares paths from the root, such as /v1/scripts/ and /drive/.
  return {
    GOOGLE_CONSENT_URL: `${origin}/page/consent`,
    GOOGLE_TOKEN_URL: `${origin}/token`,
    GOOGLE_API_URL: origin,
    GOOGLE_SCRIPT_URL: origin,
  }
}

/** A mailbox with one message, which has a picture in its text. */
export const SAMPLE_ACCOUNT: GoogleAccount = {
  clientId: 'demo.apps.example',
  clientSecret: 'demo-secret',
  attachments: { photo: Buffer.from('pixels').toString('base64url') },
  messages: [
    {
      id: 'm1',
      threadId: 't1',
      labelIds: ['INBOX'],
      payload: {
        mimeType: 'multipart/related',
        headers: [
          { name: 'From', value: '"Perla Però" <perla@example.com>' },
          { name: 'To', value: 'bottega@example.com' },
          { name: 'CC', value: 'forno@example.com' },
          { name: 'Subject', value: 'Siete aperti?' },
        ],
        parts: [
          {
            mimeType: 'text/html',
            body: { data: Buffer.from('<p>Perché no? <img src="cid:a1"></p>').toString('base64url') },
          },
          {
            mimeType: 'image/png',
            filename: 'insegna.png',
            headers: [{ name: 'Content-Id', value: '<a1>' }],
            body: { attachmentId: 'photo' },
          },
        ],
      },
    },
  ],
}
