// What goes with a user to the page on which he agrees, and comes back with him. By its seal the cloud knows it again, whichever
// process he comes back to. Otherwise somebody could have the app work in an account of his.

import { createHmac, timingSafeEqual } from 'node:crypto'

export interface Question {
  /** Where he comes back. */
  readonly redirectURL: string
  /** What the app wants to know then. */
  readonly state: string
}

/** Milliseconds in which people must have agreed. */
const PATIENCE = 60 * 60_000

export function sealed(question: Question, secret: string): string {
  const content = JSON.stringify({ ...question, until: Date.now() + PATIENCE })
  const text = Buffer.from(content).toString('base64url')
  return `${text}.${sealOf(text, secret)}`
}

/** Undefined for what the cloud has never asked, or long ago. */
export function unsealed(answer: string, secret: string): Question | undefined {
  const [text = '', seal = ''] = answer.split('.')
  const [given, right] = [seal, sealOf(text, secret)].map((one) => Buffer.from(one)) as [Buffer, Buffer]
  if (given.length !== right.length || !timingSafeEqual(given, right)) return undefined
  const { until, ...question } = JSON.parse(Buffer.from(text, 'base64url').toString()) as Question & {
    until: number
  }
  return until > Date.now() ? question : undefined
}

function sealOf(text: string, secret: string): string {
  return createHmac('sha256', secret).update(`question ${text}`).digest('base64url')
}
