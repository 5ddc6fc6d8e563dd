// Lists what each tap causes: the handler, the operations of the cloud, statements, warnings and errors. The last two also pop
// up.

import type { Preview } from '../preview'
import type { Tool } from './panel'
import { sessionOf } from './session'

interface TracedItem {
  readonly type: string
  readonly name?: string
  /** The design id of an element. Operations of the cloud have none. */
  readonly objid?: string
  /** Milliseconds since the tap. */
  readonly dt?: number
  readonly msg?: unknown
  readonly params?: readonly { readonly _n: string; readonly _v: unknown }[]
}

interface TracedRequest {
  readonly items: readonly TracedItem[]
}

const [EXCEPTION, WARNING] = ['x', 'w']
const [HANDLER, EVENT] = ['e', 'i']
/** The outcome of a statement, the end of a handler and the event before it say nothing new. */
const HIDDEN = new Set(['rs', 'q', EVENT])
/** What the page reports by itself, while nobody taps. */
const UNASKED = /chgProp$|CB$|\.on(ChangePage|ChangeViewport|EndAnimation|Resize|Scroll|SetDeviceProperties)$/
const MOST_REQUESTS = 50

export const requests: Tool = {
  title: 'What each tap has caused',
  open(place, preview) {
    place.className = 'requests'
    const trace = document.createElement('a')
    Object.assign(trace, { href: '/dev/trace', target: '_blank', textContent: 'What the cloud has done' })
    place.after(trace)
    preview.frame.whenOpen((client) => {
      const session = sessionOf(client)
      session?.dttobj
        .showLive(({ req }) => show(place, preview, JSON.parse(req) as TracedRequest))
        .catch((error: unknown) => console.error(error))
    })
  },
}

function show(place: HTMLElement, { toasts }: Preview, { items }: TracedRequest): void {
  const shown = items.filter(({ type, name = '' }) => !HIDDEN.has(type) && !UNASKED.test(name))
  const problems = shown.filter(({ type }) => type === EXCEPTION || type === WARNING)
  for (const problem of problems) toasts.notifyError(textOf(problem), problem.type === WARNING)
  const first = shown.find(({ type, objid }) => type === HANDLER && objid) ?? problems[0]
  if (!first) return
  const request = document.createElement('details')
  request.className = problems.map(({ type }) => `has-${type}`).join(' ')
  const title = document.createElement('summary')
  const start = first.dt ?? 0
  const duration = Math.max(...items.filter(({ type }) => type !== EVENT).map(({ dt = 0 }) => dt)) - start
  title.textContent = first.type === HANDLER ? `${first.name}, ${duration} ms` : textOf(first)
  request.append(title, ...shown.map((item) => lineOf(item, start)))
  place.prepend(request)
  if (place.childElementCount > MOST_REQUESTS) place.lastElementChild!.remove()
}

function lineOf(item: TracedItem, start: number): HTMLElement {
  const line = document.createElement('p')
  line.className = `has-${item.type}`
  line.textContent = `${(item.dt ?? 0) - start} ms ${[item.name, textOf(item)].filter(Boolean).join(': ')}`
  return line
}

function textOf({ msg, params = [] }: TracedItem): string {
  const text = params.find(({ _n }) => _n === 'message' || _n === 'SQL')?._v ?? msg ?? ''
  return typeof text === 'string' ? text : JSON.stringify(text)
}
