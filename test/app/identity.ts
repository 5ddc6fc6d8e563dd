// Who uses the phone, as the cloud can check it. The phone keeps that for its next start, which may have no network.

import { parseObject } from '../../common/values'
import { claimIdentity } from '../../runtime'
import type { Session } from '../../runtime'

/** Empty for a guest. */
export interface Identity {
  readonly login?: string
  readonly key?: string
}

const COOKIE = 'bottega'
const DAYS = 30

export function identityOf({ cookies }: Session): Identity {
  return parseObject(cookies[COOKIE]) ?? {}
}

export function remember(session: Session, identity: Identity): void {
  session.setCookie(COOKIE, JSON.stringify(identity), { exdays: DAYS })
  claimIdentity(session, identity)
}
