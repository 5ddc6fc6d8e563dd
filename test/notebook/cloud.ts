// The notebook on the cloud.

import { plainText } from '../../common/texts'
import { cloudPart, registerCloudParts } from '../../runtime'
import type { Application } from '../../runtime'
import { registerDatabase } from '../../runtime/cloud'
import { Note, notebook, register as registerApp } from './app'

declare module '../../runtime/session/visitor' {
  interface VisitorFacts {
    user: string
  }
}

/**
 * Pairs the column `owner` with the visitor's fact `user`. Loading and inserting share it, so a
 * visitor can read what he may write.
 */
const own = { owner: 'user' } as const

export function register(application: Application): void {
  registerApp(application)
  registerDatabase(application, 'Postgres', notebook)
  application.identify = async (session, { user }) => {
    // Someone who joins without a user gets an empty text here, not undefined.
    session.visitor = { user: plainText(user ?? '') }
  }
  registerCloudParts(application, [cloudPart(Note, { load: own, insert: { rows: own, columns: ['text'] } })])
}
