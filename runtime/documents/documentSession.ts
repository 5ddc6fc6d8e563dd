// A document works for one session at a time. Another one gets it when the first has let go of it.

import { nextTurn } from '../../common/turns'
import type { Session } from '../session/session'
import { childCollections } from './tree/childCollections'
import type { Document } from './document'
import { heldDocuments } from './tree/documentTree'

/** Without a session the document is released. It can do nothing until it gets another one. */
export async function setSession(document: Document, session: Session | undefined): Promise<void> {
  const { intProps } = document
  const isHeld = (): boolean => (intProps.app as Session | undefined) !== undefined
  if (session === intProps.app) return
  if (session)
    while (isHeld()) await new Promise<void>((resolve) => (intProps.waitingSessions ??= []).push(resolve))
  intProps.app = session as Session
  await Promise.all(heldDocuments(document).map((held) => held.setSession(session)))
  await Promise.all(childCollections(document).map(([collection]) => collection.setSession(session)))
  for (const resolve of intProps.waitingSessions?.splice(0) ?? []) nextTurn(resolve)
}
