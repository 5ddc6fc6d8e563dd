// The renderer's utility functions in one place, for widgets and pages that others write. Our own import
// the single files.

export { capitalize } from '../common/texts'
export * from './browser/addresses'
export * from './input/caret'
export * from './browser/cookies'
export * from './browser/dataUri'
export * from './input/keys'
export * from './element/nodes'
