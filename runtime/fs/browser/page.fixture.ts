// What the tests of this folder call in the page.

export * as Crypt from '../crypt'
export { FS } from '../fs'
export { LocalDriver } from './localDriver'
export { FILE_SERVICE, ShellDriver } from './shellDriver'
export { takeChosenFiles } from '../../web/uploads'
