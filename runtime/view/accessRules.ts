// Access rules give properties of an element or a screen a value, and fix it there. A rule can also be only a default.

export interface AccessRule {
  value: unknown
  /** The app may change the property afterwards. */
  default?: boolean
  /** The names on the way from the screen to the object that the rule is for. */
  element?: readonly string[]
}

/** A property that a rule has fixed, with its earlier value. */
export interface FixedProperty {
  property: string
  oldValue: unknown
  holder: object
}

export interface RuledNode {
  acsRules: Record<string, AccessRule> | null
  definedProperties: FixedProperty[]
}

/** `holderOf` finds the object that has the property, where it isn't the node itself. */
export function applyAccessRules(node: RuledNode, holderOf: (rule: AccessRule) => object = () => node): void {
  for (const [property, rule] of Object.entries(node.acsRules ?? {})) {
    const holder = holderOf(rule)
    const oldValue: unknown = Reflect.get(holder, property)
    Reflect.set(holder, property, rule.value)
    if (rule.default || isFixed(node, holder, property)) continue
    node.definedProperties.push({ property, oldValue, holder })
    // Assignments are ignored instead of refused, so that the app needn't know which rules apply.
    const fixed = { get: () => rule.value, set: () => undefined, enumerable: true, configurable: true }
    Object.defineProperty(holder, property, fixed)
  }
}

export function clearAccessRules(node: RuledNode): void {
  for (const { holder, property, oldValue } of node.definedProperties) {
    Reflect.deleteProperty(holder, property)
    Reflect.set(holder, property, oldValue)
  }
  node.definedProperties = []
  node.acsRules = null
}

function isFixed(node: RuledNode, holder: object, property: string): boolean {
  return node.definedProperties.some((fixed) => fixed.holder === holder && fixed.property === property)
}
