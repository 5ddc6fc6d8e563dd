// The renderer's utility functions in one place, for widgets and pages.

export { capitalize } from '../common/texts'
export * from './addresses'
export * from './input/caret'
export * from './cookies'
export * from './dataUri'
export * from './input/keys'
export * from './nodes'
