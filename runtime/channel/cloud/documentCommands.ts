// The commands by which phones load, save and call documents.

import { hasMoreRecords } from '../records'
import type { Command, CommandHandler, CommandResult } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import { MassesError } from './commandWork'
import { handleRemoteCall } from './sentCalls'
import { handleRemoteLoad } from './sentLoads'
import { handleRemoteSave, handleRemoteSaveCollection, handleSaveOutcome } from './sentSaves'

/** So many records may one command contain. Making documents of them takes far longer than reading them. */
const MOST_RECORDS = 2000

const COMMANDS: Record<
  string,
  (plugin: SyncDO, command: Command, most: number) => ReturnType<CommandHandler>
> = {
  remoteLoad: handleRemoteLoad,
  remoteSave: handleRemoteSave,
  remoteSaveCollection: handleRemoteSaveCollection,
  saveOutcome: handleSaveOutcome,
  remoteCall: handleRemoteCall,
}

export async function doDocumentCommand(
  plugin: SyncDO,
  command: Command,
  most: number,
): Promise<CommandResult | void> {
  const isKnown = Object.hasOwn(COMMANDS, command.id)
  const copies = plugin.sync.app.application.copies?.cloud
  const ofCopies = copies && Object.hasOwn(copies.commands, command.id) && copies.commands[command.id]
  if (!isKnown && !ofCopies) throw new Error(`Command ${command.id} not supported`)
  // Only changes that have waited on a phone name their user.
  const isSynchronisation = ofCopies || command.user !== undefined
  if (isSynchronisation && plugin.sync.serviceDisabled) throw new Error('Sync service is disabled')
  // Filters are checked where they are read.
  const documents = { ...command, filters: undefined }
  if (hasMoreRecords(documents, MOST_RECORDS)) throw new Error('Too many documents')
  if (hasMoreRecords(documents, most)) throw new MassesError()
  const { app } = plugin.sync
  await app.application.confirmIdentity?.(app)
  if (ofCopies) return { sent: await ofCopies(plugin, command) }
  // Changes that were made without a network may only be stored for whoever has made them.
  if (copies && command.user !== undefined) await copies.mustBe(app, command.user)
  else delete command.user
  return COMMANDS[command.id]!(plugin, command, most)
}
