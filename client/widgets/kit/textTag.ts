/** Their text would be no text: it would run, style the page, stand in another page or not be seen. */
const OTHER_TAGS = new Set(
  'applet audio base canvas datalist dialog embed frame frameset head iframe link meta noembed noframes noscript object script style template title video'.split(
    ' ',
  ),
)

/** The tag of a text, for which screens can give any word. */
export function textTag(word: unknown): string {
  const isTag = typeof word === 'string' && /^[a-z][\w-]*$/i.test(word)
  return isTag && !OTHER_TAGS.has(word.toLowerCase()) ? word : 'span'
}
