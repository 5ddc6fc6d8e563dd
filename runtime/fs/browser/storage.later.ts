// What the page needs once the app uses a file or asks another server.

export { IndexedStore } from './indexedStore'
export { httpRequest } from './request'
export { SandboxedStore } from './sandboxedStore'
export { unzipped, zipped } from './zip'
