import { expect, test } from 'vitest'
import { leaveOutNamed, SentTexts } from './sentTexts'

test('what an app stores under the name of the mark comes back as it was', async () => {
  const text = 'long '.repeat(300)
  const answer = { text, own: { '@sent': 0, text, within: [{ '@sent': [['a', 1]] }, { '@sent': text }] } }
  const texts = new SentTexts({ text })
  for (const brief of [texts.leaveOut(answer), await leaveOutNamed(answer, await texts.hashes())]) {
    expect(JSON.stringify(brief)).not.toContain(text)
    expect(texts.putBack(brief)).toEqual(answer)
  }
})
