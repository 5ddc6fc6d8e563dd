// How an app gets the consent of a Google user, and speaks to Google's services in his name.

import { isRecord } from '../../../common/values'
import type { Session } from '../../session/session'
import { askService, cloudOf, openHostsOf, servicesOf } from '../request'
import type { ServiceAnswer, ServiceRequest } from '../request'
import { sealed, unsealed } from './question'

/** What the service gives for a user's consent. The app keeps it, as the secret that it is, and gives it back. */
export interface OAuthToken {
  readonly access_token: string
  readonly refresh_token?: string
  readonly [field: string]: unknown
}

export interface GoogleOptions {
  redirectUrl?: string
  clientId?: string
  clientSecret?: string
  token?: OAuthToken
}

export interface ConsentOptions {
  scopes?: readonly string[]
  redirectURL?: string
  access_type?: string
  /** What the app wants to know when the user comes back, such as who he is. */
  state?: string
}

export const API_ERROR = 'The API returned an error: '
/** Milliseconds. A phone that has asked for it waits for 30 seconds, and shall hear what has failed. */
const TIME_LIMIT = 20_000
const NO_CLIENT = 'Missing  parameters for generating the url'
const NO_TOKEN = 'Missing parameters for authentication'

/** `command`: the request with which the consent page sends the user back. */
export class GoogleClient {
  clientId: string | undefined
  clientSecret: string | undefined
  token: OAuthToken | undefined
  redirectURL: string
  /** With which `state` the user was sent who has come back. */
  state = ''

  constructor(
    protected readonly app: Session,
    command: string,
    private readonly usualScopes: readonly string[],
    { redirectUrl, clientId, clientSecret, token }: GoogleOptions = {},
  ) {
    if (app.application.isOffline()) throw new Error('Only the cloud speaks to these services')
    this.clientId = clientId
    this.clientSecret = clientSecret
    this.token = token
    this.redirectURL = redirectUrl ?? redirectAddress(app, command)
  }

  /** Private hosts from which files may be fetched nevertheless. */
  get openHosts(): readonly string[] {
    return openHostsOf(this.app.application)
  }

  /** The address of the page on which the user agrees. It is for the browser that shows the session, and for no other one. */
  generateAuthURL({
    scopes = this.usualScopes,
    redirectURL = this.redirectURL,
    access_type,
    state = '',
  }: ConsentOptions = {}): string {
    if (!this.clientId || !this.clientSecret) throw new Error(NO_CLIENT)
    const address = new URL(servicesOf(this.app.application).googleConsentUrl)
    address.search = new URLSearchParams({
      access_type: access_type ?? 'offline',
      scope: scopes.join(' '),
      state: sealed(this.app, { redirectURL, state }, this.clientSecret),
      approval_prompt: 'force',
      response_type: 'code',
      client_id: this.clientId,
      redirect_uri: redirectURL,
    }).toString()
    return address.href
  }

  /**
   * Exchanges the code with which the user has come back, in the session of the request that brought it. `state`: the text that
   * came with it.
   */
  async generateToken(code: string, state: string): Promise<OAuthToken> {
    if (!this.clientId || !this.clientSecret) throw new Error(NO_CLIENT)
    const question = unsealed(this.app, state, this.clientSecret)
    if (!question) throw new Error('The answer belongs to no question that this browser has brought')
    this.state = question.state
    const fields = { grant_type: 'authorization_code', code, redirect_uri: question.redirectURL }
    this.token = await this.askToken(fields, 'Error while trying to retrieve access token: ')
    return this.token
  }

  /** The service gives the second token only once, so the old one is kept. */
  protected async refresh(): Promise<void> {
    const { refresh_token = '' } = this.mustHaveToken()
    const fresh = await this.askToken({ grant_type: 'refresh_token', refresh_token }, '')
    this.token = { refresh_token, ...fresh }
  }

  /**
   * Fails when the service refuses, with its own words. The app may have kept the token for longer than the hour that it
   * lasts.
   */
  protected async ask(address: string, request: Omit<ServiceRequest, 'limit'> = {}): Promise<ServiceAnswer> {
    const send = async (): Promise<ServiceAnswer> => {
      const { access_token } = this.mustHaveToken()
      const headers = { authorization: `Bearer ${access_token}`, ...request.headers }
      return this.send(address, { ...request, headers })
    }
    let answer = await send()
    if (answer.status === 401 && this.token?.refresh_token) {
      const isFresh = await this.refresh().then(
        () => true,
        () => false,
      )
      if (isFresh) answer = await send()
    }
    if (answer.status < 200 || answer.status > 299) throw new Error(reasonOf(answer))
    return answer
  }

  private mustHaveToken(): OAuthToken {
    if (!this.token || !this.clientId || !this.clientSecret) throw new Error(NO_TOKEN)
    return this.token
  }

  private async askToken(fields: Record<string, string>, prefix: string): Promise<OAuthToken> {
    const { clientId: client_id = '', clientSecret: client_secret = '' } = this
    const answer = await this.send(servicesOf(this.app.application).googleTokenUrl, {
      method: 'POST',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: new URLSearchParams({ ...fields, client_id, client_secret }).toString(),
    })
    if (!isToken(answer.json)) throw new Error(prefix + reasonOf(answer))
    return answer.json
  }

  private send(address: string, request: Omit<ServiceRequest, 'limit'>): Promise<ServiceAnswer> {
    return askService(cloudOf(this.app), 'Google', address, { ...request, limit: TIME_LIMIT })
  }
}

/** Says in its error what has failed. A call without its parameters has not been made at all. */
export async function explained<T>(prefix: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    const text = error instanceof Error ? error.message : String(error)
    throw text.startsWith('Missing') ? error : new Error(prefix + text)
  }
}

/** An id as a part of an address. */
export function key(id: string): string {
  if (!id) throw new Error('The service knows nothing without an id')
  return encodeURIComponent(id)
}

function isToken(value: unknown): value is OAuthToken {
  return isRecord(value) && typeof value.access_token === 'string'
}

function reasonOf({ status, json }: ServiceAnswer): string {
  const error = isRecord(json) ? json.error : undefined
  if (isRecord(error) && typeof error.message === 'string') return error.message
  if (isRecord(json) && typeof json.error_description === 'string') return json.error_description
  if (typeof error === 'string') return error
  return status ? `status ${status}` : 'no answer'
}

function redirectAddress({ application, id }: Session, command: string): string {
  const { serverUrl, name, parentType } = application
  const query = `?mode=rest&cmd=${command}`
  return parentType === 'ide'
    ? `${serverUrl}/${id}/${encodeURIComponent(application.id.replaceAll('/', '-'))}/run${query}`
    : `${serverUrl}/${name}${query}`
}
