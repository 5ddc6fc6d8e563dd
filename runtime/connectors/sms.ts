// Text messages through the SMS service.

import { isRecord } from '../../common/values'
import { askService, encodeText, servicesOf } from './request'
import type { Cloud } from './request'

const TIME_LIMIT = 10_000

/** A town's own account at the service. For trying, `tools/standIns/accounts.ts` has one. */
export interface SmsAccount {
  id: string
  token: string
}

export interface Sms {
  to: string
  from: string
  text: string
}

/**
 * Resolves with the outcome in the form that orders keep: "201" when the service has taken the message, else a status
 * with the service's reason. Without an answer the message may have arrived, so nobody should send it again.
 */
export async function sendSms(cloud: Cloud, { id, token }: SmsAccount, sms: Sms): Promise<string> {
  if (!id || !token) return 'Account SMS mancante'
  const { status, json } = await askService(cloud, 'SMS', messagesOf(cloud, id), {
    method: 'POST',
    headers: {
      Authorization: `Basic ${Buffer.from(`${id}:${token}`).toString('base64')}`,
      'Content-Type': 'application/x-www-form-urlencoded',
    },
    body: formOf(sms),
    limit: TIME_LIMIT,
    isUnique: true,
    idHeader: 'twilio-request-id',
  })
  if (status === 0) return 'Nessuna risposta'
  const reason = isRecord(json) && typeof json.message === 'string' ? json.message : ''
  return status === 200 || status === 201 || !reason ? String(status) : `${status} - ${reason}`
}

function messagesOf(cloud: Cloud, account: string): string {
  return `${servicesOf(cloud).twilioUrl}/2010-04-01/Accounts/${encodeURIComponent(account)}/Messages.json`
}

function formOf({ to, from, text }: Sms): string {
  return `To=${encodeText(to)}&From=${encodeText(from)}&Body=${encodeText(text)}`
}
