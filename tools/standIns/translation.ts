// The stand-in for the translation service. It doesn't translate. It only puts the language's name before the text.

import { StandIn } from './standIn'
import type { ServiceResponse } from './standIn'

/**
 * The first check that fails decides the answer: the path comes before the key, the key before the
 * text and the text before the language. So a request with neither key nor text gets 403, not 400.
 */
export function translationService(keys: readonly string[]): StandIn {
  return new StandIn(({ path, query }) => {
    const [text, language, key] = ['q', 'target', 'key'].map((name) => query.get(name))
    if (path !== '/language/translate/v2') return refusal(404, 'Not found', 'NOT_FOUND')
    if (!key) return refusal(403, 'The request is missing a valid API key.', 'PERMISSION_DENIED')
    if (!keys.includes(key))
      return refusal(400, 'API key not valid. Please pass a valid API key.', 'INVALID_ARGUMENT')
    if (!text) return refusal(400, 'Required Text', 'INVALID_ARGUMENT')
    // A missing language counts as an empty text and is refused here. `en` and `zh-CN` pass, `EN`
    // and `zh-419` don't.
    if (!/^[a-z]{2,3}(-[A-Za-z]+)?$/.test(language ?? ''))
      return refusal(400, 'Invalid Value', 'INVALID_ARGUMENT')
    const translations = [{ translatedText: `[${language}] ${text}`, detectedSourceLanguage: 'it' }]
    return { status: 200, body: { data: { translations } } }
  })
}

function refusal(code: number, message: string, status: string): ServiceResponse {
  return { status: code, body: { error: { code, message, status } } }
}
