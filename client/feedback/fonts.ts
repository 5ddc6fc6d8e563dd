// The letters and icons that a page shows, as style rules that need no further file. A picture of the page can't load any.

/** Milliseconds for a file that the picture needs. Testers write when something fails, and that may be the network. */
export const PATIENCE = 3000

/** Rules with the fonts that the page has loaded so far. */
export async function embeddedFonts(page: Document): Promise<string> {
  const loaded = new Set([...page.fonts].filter(({ status }) => status === 'loaded').map(nameOf))
  const rules = [...page.styleSheets, ...page.adoptedStyleSheets].flatMap((sheet) =>
    fontRules(rulesOf(sheet)).map((rule) => ({ rule, home: sheet.href ?? page.baseURI })),
  )
  const shown = rules.filter(({ rule: { style } }) =>
    loaded.has(
      nameOf({
        family: style.getPropertyValue('font-family'),
        weight: style.getPropertyValue('font-weight') || 'normal',
        style: style.getPropertyValue('font-style') || 'normal',
      }),
    ),
  )
  return (await Promise.all(shown.map(({ rule, home }) => embedded(rule.cssText, home)))).join('\n')
}

function nameOf({ family, weight, style }: Pick<FontFace, 'family' | 'weight' | 'style'>): string {
  return [family.replace(/["']/g, ''), weight === '400' ? 'normal' : weight, style].join()
}

/** A sheet of another server can't be read. */
function rulesOf(sheet: CSSStyleSheet): CSSRuleList | [] {
  try {
    return sheet.cssRules
  } catch {
    return []
  }
}

function fontRules(rules: Iterable<CSSRule>): CSSFontFaceRule[] {
  return [...rules].flatMap((rule) => {
    if ('cssRules' in rule && !('selectorText' in rule)) return fontRules(rule.cssRules as CSSRuleList)
    return rule.cssText.startsWith('@font-face') ? (rule as CSSFontFaceRule) : []
  })
}

async function embedded(rule: string, home: string): Promise<string> {
  const [reference, address] = /url\("?([^")]+)"?\)/.exec(rule) ?? []
  if (!reference || !address || address.startsWith('data:')) return rule
  const font = await load(new URL(address, home))
  // Without a network the picture has other letters.
  if (!font) return ''
  const data = await new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('load', () => resolve(reader.result))
    reader.addEventListener('error', () => reject(reader.error ?? new Error('The font can’t be read')))
    reader.readAsDataURL(font)
  })
  // The first form is enough for the browser that has loaded it.
  return rule.replace(/src:[^;]+/, `src: url("${String(data)}")`)
}

async function load(address: URL): Promise<Blob | undefined> {
  try {
    const answer = await fetch(address, { cache: 'force-cache', signal: AbortSignal.timeout(PATIENCE) })
    return answer.ok ? await answer.blob() : undefined
  } catch {
    return undefined
  }
}
