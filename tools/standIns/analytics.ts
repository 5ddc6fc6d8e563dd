// The stand-in for the owner's statistics server. It shows which screens people use, and where they stop.

import { htmlEscape } from '../../common/texts'
import { isRecord, parseObject } from '../../common/values'
import type { EventRecord, SessionStats } from '../../runtime/analytics/records'
import { StandIn } from './standIn'
import type { ServiceRequest, ServiceResponse } from './standIn'

export const ANALYTICS_KEY = 'demo'
/**
 * When more have come, the oldest arrivals are dropped, so the memory in use stays bounded.
 */
const MOST_EVENTS = 20_000

interface SeenEvent extends EventRecord {
  readonly sessionId: string
}

export class Statistics {
  /** A sender that hears no answer sends the same again, so each counts once. */
  readonly events = new Map<string, SeenEvent>()

  /**
   * A request has to pass three checks in turn: its method and mode, then the key, then the
   * command and the form of its body. Nothing is stored unless it passes them all.
   */
  answer({ method, query, body }: ServiceRequest): ServiceResponse {
    if (method !== 'POST' || query.get('mode') !== 'rest')
      return { status: 404, body: { message: 'Not found' } }
    if (query.get('autk') !== ANALYTICS_KEY) return { status: 401, body: { message: 'Unauthorized' } }
    const records = parseObject(String(body))
    if (query.get('cmd') !== 'analyticsSend' || !isRecord(records) || !Array.isArray(records.events))
      return { status: 400, body: { message: 'Bad request' } }
    const { events, sessionId } = records as unknown as SessionStats
    // An event sent again replaces its entry but keeps its old place in the map, so it neither
    // counts twice nor looks newer to the clean-up below.
    for (const event of events) this.events.set(event.id, { ...event, sessionId })
    // A map gives its keys in the order of insertion and allows deletion during the loop. With
    // 20,003 events the first three go, and then the size no longer exceeds the limit.
    for (const id of this.events.keys()) if (this.events.size > MOST_EVENTS) this.events.delete(id)
    return { status: 200, body: { result: 'OK' } }
  }

  page(): string {
    // `screens` leaves out whatever was never shown, so the division by `shows` can't be one by
    // zero. A screen opened 12 times where 3 sessions stopped gets a meter of 0.25.
    const rows = this.screens().map(
      ([name, { shows, taps, ends }]) =>
        `<tr><td>${htmlEscape(name)}<td>${shows}<td>${taps}<td>${ends}<td><meter value="${ends / shows}"></meter>`,
    )
    return `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Use of the app</title><link rel="icon" href="data:,">
<style>body{font:16px/1.5 system-ui,sans-serif;margin:2em auto;max-width:46em;padding:0 1em}
table{border-collapse:collapse;width:100%}td,th{border-bottom:1px solid #ddd;padding:.5em;text-align:left}</style>
<h1>Use of the app</h1><p>What the owner’s statistics server would have got. Nobody outside this machine has it.</p>
<table><tr><th>Screen<th>Opened<th>Taps<th>Last screen<th>Where people stop</tr>${rows.join('')}</table>
${rows.length === 0 ? '<p>Nothing yet. The app sends its records when it goes to the background, and every five minutes.</p>' : ''}`
  }

  /** The screens by their names, the most used first. */
  private screens(): [string, Use][] {
    // Uses are counted by the id of the view and not by its name, so two views of the same name
    // get a row each. `last` holds the view of each session's latest event.
    const [byId, last] = [new Map<string, Use & { name: string }>(), new Map<string, string>()]
    // Records may arrive late or out of order. Both `last` and the name of a view depend on the
    // latest event coming last.
    const events = [...this.events.values()].sort((a, b) => a.timeStamp - b.timeStamp)
    for (const { eventName, parentViewId = '', eleName = '', sessionId } of events) {
      const isShow = eventName === 'analytics_show'
      const use = byId.get(parentViewId) ?? { name: '', shows: 0, taps: 0, ends: 0 }
      byId.set(parentViewId, use)
      if (isShow) use.name = eleName
      if (isShow) use.shows++
      else use.taps++
      last.set(sessionId, parentViewId)
    }
    // The view is sure to be there: the loop above puts each id into `byId` before it goes into
    // `last`.
    for (const id of last.values()) byId.get(id)!.ends++
    // A view with taps but no show has no name, and is left out.
    return [...byId.values()]
      .filter(({ shows }) => shows > 0)
      .sort((a, b) => b.shows - a.shows)
      .map((use) => [use.name, use])
  }
}

interface Use {
  shows: number
  taps: number
  /** Sessions that have ended here. */
  ends: number
}

export function analyticsService(statistics: Statistics): StandIn {
  return new StandIn((request) => statistics.answer(request))
}
