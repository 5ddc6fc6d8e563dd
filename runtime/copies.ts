// The runtime's door for apps that keep copies of documents on phones. It is one of its own, because the others needn't load
// anything of that.

export { copiesOf, copyToPhone } from './channel/copies/copiedSide'
export { sessionFlags, syncByHttp } from './channel/copies/http/httpSync'
export type { HttpSync, HttpSyncSettings } from './channel/copies/http/httpSync'
export type { CopyState, Notice, PhoneCopies } from './channel/copies/phoneCopies'
