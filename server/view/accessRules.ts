// Access rules hung on an element or a screen: each gives a property its value, and fixes it there unless the rule is
// only a default.

export interface AccessRule {
  value: unknown
  /** The app may change the property afterwards. */
  default?: boolean
  /** The names from the screen to what the rule is for. */
  element?: readonly string[]
}

/** A property that a rule fixed, with its value from before. */
export interface FixedProperty {
  property: string
  oldValue: unknown
  holder: object
}

export interface RuledNode {
  acsRules: Record<string, AccessRule> | null
  definedProperties: FixedProperty[]
}

/** `holderOf` tells which object has the property, where that is not the node itself. */
export function applyAccessRules(node: RuledNode, holderOf: (rule: AccessRule) => object = () => node): void {
  for (const [property, rule] of Object.entries(node.acsRules ?? {})) {
    const holder = holderOf(rule)
    const oldValue: unknown = Reflect.get(holder, property)
    Reflect.set(holder, property, rule.value)
    if (rule.default || isFixed(node, holder, property)) continue
    node.definedProperties.push({ property, oldValue, holder })
    // Assignments are ignored, not refused: the app need not know which rules hold.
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
