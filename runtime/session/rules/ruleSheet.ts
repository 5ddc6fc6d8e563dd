// Reads access rule sheets. A sheet looks like a style sheet: its selectors name a user, a role or a language, and its
// rules give properties of screens a value.
//
//   *          { Home.page.offers.visible: false }
//   .tester    { Home.page.offers.visible: true }
//   #ada, @en  { Home.page.header.bar.title.innerText: "Welcome" !default }

/** One alternative of a block's selector. All of its tokens must hold. */
export interface SelectorBlock {
  /** The position of the block in its sheet. */
  readonly blk: number
  /** From 1 for a user to 4 for everybody. */
  readonly priority: number
  readonly andExpr: readonly SelectorToken[]
}

/** `type`: "#" for a user, "." for a role, "@" for a language, "*" for everybody. */
export interface SelectorToken {
  readonly type: string
  readonly selector: string
}

/** A rule as it is written. Which of its names belong to the screen's class depends on the classes that there are. */
export interface WrittenRule {
  readonly names: readonly string[]
  readonly value: boolean | string
  readonly default: boolean
  readonly important: boolean
}

export interface RuleBlock {
  readonly blk: number
  readonly rules: readonly WrittenRule[]
}

const PRIORITIES = ['#', '.', '@']

/** The texts of the selectors, and for each of them the text of its rules. */
export function getRulesAndSelectors(data: string): { selectors: string[]; rules: string[] } {
  const openings = new Set(data.split(/\r\n|\r|\n/).flatMap((line) => /^[^{]*\{/.exec(line)?.[0] ?? []))
  const selectors = Array.from(openings, (opening) => opening.replaceAll(/[{}]/g, '').trim())
  const clean = withoutComments(data).replaceAll(/[\r\n\t]/g, '')
  return { selectors, rules: selectors.map((selector) => rulesOf(selector, clean)) }
}

export function buildSelectorsBlocks(selectors: readonly string[]): SelectorBlock[] {
  return selectors.flatMap((selector, blk) =>
    selector.split(',').map((alternative) => {
      const words = alternative.split(' ').filter((word) => word.trim() !== '')
      const andExpr = words.map((word) => ({ type: word.charAt(0), selector: word.slice(1) }))
      return { blk, priority: getSelectorPriority(andExpr), andExpr }
    }),
  )
}

function getSelectorPriority(andExpr: readonly SelectorToken[]): number {
  const found = PRIORITIES.findIndex((type) => andExpr.some((token) => token.type === type))
  return (found < 0 ? PRIORITIES.length : found) + 1
}

/** `onInvalid` hears of rules that say nothing. They are left out. */
export function buildRulesBlocks(
  rules: readonly string[],
  onInvalid: (rule: string) => void = () => undefined,
): RuleBlock[] {
  return rules.map((text, blk) => ({
    blk,
    rules: text.split(';').flatMap((rule) => {
      if (rule === '') return []
      const read = readRule(rule)
      if (!read) onInvalid(rule)
      return read ?? []
    }),
  }))
}

function readRule(rule: string): WrittenRule | null {
  const colon = rule.indexOf(':')
  const written = colon < 0 ? '' : rule.slice(colon + 1)
  const names = rule
    .slice(0, Math.max(0, colon))
    .split('.')
    .map((name) => name.trim())
  if (written === '' || !names.at(-1)) return null
  const text = written.replaceAll('!default', '').replaceAll('!important', '').trim()
  return {
    names,
    value: text === 'true' || (text === 'false' ? false : text.replaceAll(/["'|]/g, '')),
    default: written.includes('!default'),
    important: written.includes('!important'),
  }
}

/** Blocks with the same selector are taken together. Each begins at the start of the sheet or after the end of another. */
function rulesOf(selector: string, sheet: string): string {
  let found = ''
  for (let start = 0; start >= 0;) {
    if (sheet.startsWith(selector, start)) {
      const opening = start + selector.length + /^ */.exec(sheet.slice(start + selector.length))![0].length
      const end = sheet.indexOf('}', opening)
      if (sheet[opening] === '{' && end > 0) found += sheet.slice(opening + 1, end).trim()
    }
    const next = sheet.indexOf('}', start)
    start = next < 0 ? -1 : next + 1
  }
  return found
}

/** "//" after a colon or a backslash belongs to a value. */
function withoutComments(data: string): string {
  return data.replaceAll(/\/\*[\s\S]*?\*\//g, '').replaceAll(/(?:^|[^:\\])\/\/.*$/gm, '')
}
