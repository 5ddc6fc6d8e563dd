// Asks the social network who has signed in there.

import { asRecord, isRecord } from '../../common/values'
import { hashPassword } from '../fs/crypt'
import { askService, servicesOf } from './request'
import type { Cloud } from './request'

const TIME_LIMIT = 10_000

/** A user as the network knows him. The phone's own words don't count. */
export interface FacebookUser {
  readonly id: string
  readonly name: string
  readonly first_name: string
  readonly last_name: string
  /** Missing when the user keeps it to himself. */
  readonly email: string
}

/** Null unless the token is valid and was made for this app. */
export async function findFacebookUser(
  cloud: Cloud,
  appId: string,
  token: string,
): Promise<FacebookUser | null> {
  const { facebookSecret } = servicesOf(cloud)
  if (!appId || !facebookSecret || !token) return null
  const ask = async (path: string, parameters: Record<string, string>): Promise<Record<string, unknown>> => {
    const address = `${servicesOf(cloud).facebookUrl}/${path}?${new URLSearchParams(parameters)}`
    const { status, json } = await askService(cloud, 'Social network', address, { limit: TIME_LIMIT })
    return status === 200 ? asRecord(json) : {}
  }
  const { data } = await ask('debug_token', {
    input_token: token,
    access_token: `${appId}|${facebookSecret}`,
  })
  if (!isRecord(data) || data.is_valid !== true || data.app_id !== appId) return null
  const proof = await hashPassword(token, facebookSecret, 'hex')
  const user = await ask('me', {
    fields: 'id,name,first_name,last_name,email',
    access_token: token,
    appsecret_proof: proof.toLowerCase(),
  })
  if (user.id !== data.user_id) return null
  const text = (name: keyof FacebookUser): string => (typeof user[name] === 'string' ? user[name] : '')
  return {
    id: text('id'),
    name: text('name'),
    first_name: text('first_name'),
    last_name: text('last_name'),
    email: text('email'),
  }
}
