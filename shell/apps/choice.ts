// A list of apps may have several records of one app, each for another group of users. This chooses the one for this phone.

import type { AppConfig } from '../../common/launcher'
import { asRecord } from '../../common/values'

/** `segments`: for each app the group that the phone belongs to. */
export function chooseRecords(records: readonly AppConfig[], segments: unknown): AppConfig[] {
  const groups = asRecord(segments)
  const names = new Set(records.map(({ name }) => name))
  return [...names].flatMap((name) => {
    const ofApp = records.filter((record) => record.name === name)
    const general = ofApp.filter(({ userSegment }) => !userSegment)
    const group = Object.hasOwn(groups, name) ? groups[name] : undefined
    const chosen = group
      ? (ofApp.findLast(({ userSegment }) => userSegment === group) ?? general.at(-1))
      : general[0]
    return chosen ?? []
  })
}
