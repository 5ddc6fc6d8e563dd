// The access rules of a session. From the sheets that the application has read, they take what holds for the session's
// user, roles and language, and give it to each screen that is built. Open screens follow a change with their
// `refreshRules`. An app that has rules makes them in `initSession`: `session.acs = new ACS(session)`.

import { nextTurn } from '../../../common/turns'
import type { AccessRule as AppliedRule } from '../../view/accessRules'
import { RemElem } from '../../view/remElem'
import type { AccessRules } from '../../view/session'
import type { TreeNode } from '../../view/treeNode'
import { View } from '../../view/view'
import type { Session } from '../session'
import { buildRulesBlocks, buildSelectorsBlocks, getRulesAndSelectors } from './ruleSheet'
import type { RuleBlock, SelectorBlock, WrittenRule } from './ruleSheet'

declare module '../../application/application' {
  interface Application {
    /** The access rule sheets of all sessions by their ids, in the order in which they came. */
    acsMap?: Map<string, RuleSheet>
  }
}

declare module '../../view/session' {
  // What apps ask of `session.acs`.
  interface AccessRules extends Pick<
    ACS,
    'username' | 'addRole' | 'removeRole' | 'containsRole' | 'load' | 'loadByString'
  > {}
}

export interface RuleSheet {
  readonly selectors: readonly SelectorBlock[]
  readonly rules: readonly RuleBlock[]
}

/** A rule that holds, and the class for which it was written. */
export interface AccessRule extends AppliedRule {
  readonly targetClass: string
  readonly allClasses: boolean
  readonly element: readonly string[]
  readonly property: string
  readonly important: boolean
}

export class ACS implements AccessRules {
  readonly userRoles: string[] = []
  /** The rules that hold now. Later ones win. */
  private written: readonly WrittenRule[] = []
  private name = ''

  constructor(readonly app: Session) {
    this.getRules()
  }

  get username(): string {
    return this.name
  }

  set username(name: string) {
    this.name = name
    this.getRules()
  }

  addRole(role: string): void {
    if (!this.containsRole(role)) this.userRoles.push(role)
    this.getRules()
  }

  removeRole(role: string): void {
    if (this.containsRole(role)) this.userRoles.splice(this.userRoles.indexOf(role), 1)
    this.getRules()
  }

  containsRole(role: string): boolean {
    return this.userRoles.includes(role)
  }

  /** Reads a sheet for all sessions of the application, unless it has one with this id. */
  loadByString(data: string, id = 'loadedByString', reload = false): void {
    const sheets = (this.app.application.acsMap ??= new Map())
    if (sheets.has(id) && !reload) return
    const { selectors, rules } = getRulesAndSelectors(data)
    const warn = (rule: string) => this.warn(`ACS parse warning:"${rule}" is an invalid rule`)
    const blocks = buildRulesBlocks(rules, warn)
    sheets.set(id, { selectors: buildSelectorsBlocks(selectors), rules: blocks })
    this.getRules()
    // A phone loads most screens after the first one.
    this.app.application.classes.onceWhole(() => this.checkClasses(blocks))
  }

  /** Reads a sheet from the app's resources. */
  async load(resource: string, reload = false): Promise<void> {
    const id = resource.split('/').pop() || 'default'
    if (!this.app.application.acsMap?.has(id) || reload)
      this.loadByString(await this.app.fs.file(id, 'resource').readAll(), id, reload)
  }

  getRules(): void {
    const sheets = [...(this.app.application.acsMap?.values() ?? [])]
    const rules = sheets.flatMap((sheet) => {
      const held = sheet.selectors
        .filter((block) => this.checkSelector(block))
        .toSorted((a, b) => b.priority - a.priority)
      return Array.from(new Set(held.map(({ blk }) => blk)), (blk) => sheet.rules[blk]!.rules).flat()
    })
    this.written = [
      ...rules.filter(({ important }) => !important),
      ...rules.filter(({ important }) => important),
    ]
  }

  checkSelector({ andExpr }: SelectorBlock): boolean {
    return andExpr.every(({ type, selector }) => {
      if (type === '#') return selector === this.name
      if (type === '.') return this.containsRole(selector)
      return type !== '@' || selector === this.app.langCode
    })
  }

  /** A rule whose path leads to no element is one for the screen itself. */
  applyRules(view: View): void {
    for (const rule of this.getRulesForClass(view)) {
      const found: RemElem[] = []
      for (const child of view.elements) getTargetElements(rule.element, 0, found, child, rule.allClasses)
      for (const target of found.length > 0 ? found : [view])
        target.acsRules = { ...target.acsRules, [rule.property]: rule }
    }
    view.applyRules()
  }

  getRulesForClass(view: View): AccessRule[] {
    return this.written.flatMap((rule) => {
      const found = this.readPath(rule)
      return found && (found.allClasses || found.targetClass === view.className) ? found : []
    })
  }

  /** The names begin with the screen's class, which may have a namespace, or with "*" for all screens. */
  private readPath({ names, ...rule }: WrittenRule): AccessRule | undefined {
    const property = names.at(-1)!
    const { classes } = this.app.application
    for (let count = 1; count < names.length; count++) {
      const targetClass = names.slice(0, count).join('.')
      const allClasses = names[count - 1] === '*'
      if (allClasses || classes.find(targetClass, View))
        return { ...rule, targetClass, allClasses, element: names.slice(count, -1), property }
    }
    return undefined
  }

  /** A rule for a screen that doesn't exist would hide nothing from anybody, without a word. */
  private checkClasses(blocks: readonly RuleBlock[]): void {
    const classes = this.app.application.classes.names()
    for (const { rules } of blocks)
      for (const [position, { names }] of rules.entries()) {
        const missing = findMissing(names, classes)
        if (missing)
          this.warn(`ACS parse warning: ${missing} class doesn't exists in current App ${position}`)
      }
  }

  private warn(text: string): void {
    nextTurn(() => this.app.dttobj.addWarning('', text))
  }
}

/** The part of the path that names neither a class nor a namespace of classes. */
function findMissing(names: readonly string[], classes: readonly string[]): string | undefined {
  for (let count = 1; count < names.length && names[count - 1] !== '*'; count++) {
    const name = names.slice(0, count).join('.')
    if (classes.includes(name)) return undefined
    if (!classes.some((known) => known.startsWith(`${name}.`))) return name
  }
  return undefined
}

/** `anyDepth`: the step may match below the element, too. A step "*" says so for the next one. */
function getTargetElements(
  path: readonly string[],
  index: number,
  found: RemElem[],
  node: TreeNode,
  anyDepth: boolean,
): void {
  // The rows of a list get their rules from their template.
  const element = templateOf(node) ?? node
  if (!(element instanceof RemElem)) return
  const isFree = path[index] === '*'
  const at = isFree ? index + 1 : index
  const step = path[at]
  if (step === undefined) return
  const children = element.elements ?? []
  if (matches(element, step)) {
    if (at === path.length - 1) found.push(element)
    else for (const child of children) getTargetElements(path, at + 1, found, child, false)
  } else if (isFree || anyDepth)
    for (const child of children) getTargetElements(path, index, found, child, anyDepth)
}

function matches({ name = '', class: widget }: RemElem, step: string): boolean {
  return (
    step === name ||
    step === widget?.toLowerCase() ||
    (step.includes('*') && name.includes(step.replace('*', '')))
  )
}

/** A data map isn't known here. */
function templateOf(node: TreeNode): unknown {
  return node instanceof RemElem || node instanceof View ? undefined : Reflect.get(node, 'template')
}
