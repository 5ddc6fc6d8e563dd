// Machine translation of short texts.

import { isRecord } from '../../common/values'
import { askService, encodeText, servicesOf } from './request'
import type { Cloud } from './request'

const TIME_LIMIT = 10_000

/** The text in the language with this code. Empty when there is no translation. */
export async function translate(cloud: Cloud, text: string, language: string): Promise<string> {
  const { translateUrl, translateKey } = servicesOf(cloud)
  const query = Object.entries({ q: text, target: language, key: translateKey })
    .map(([name, value]) => `${name}=${encodeText(value)}`)
    .join('&')
  const address = `${translateUrl}/language/translate/v2?${query}`
  const { status, json } = await askService(cloud, 'Translation', address, { limit: TIME_LIMIT })
  return status === 200 ? translatedText(json) : ''
}

function translatedText(answer: unknown): string {
  const data = isRecord(answer) ? answer.data : undefined
  const list = isRecord(data) ? data.translations : undefined
  const first: unknown = Array.isArray(list) ? list[0] : undefined
  return isRecord(first) && typeof first.translatedText === 'string' ? first.translatedText : ''
}
