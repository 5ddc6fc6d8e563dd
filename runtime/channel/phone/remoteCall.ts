// Runs methods of documents and their classes on the cloud.

import type { CloudOperations } from '../../documents/cloudPart'
import { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import type { RemoteCallOptions } from '../../documents/documentPlugin'
import { File } from '../../fs/file'
import type { Command } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import { sendArgument } from './sentFiles'

export function remoteCall(
  plugin: SyncDO,
  target: Document | DocumentClass,
  method: string,
  args: readonly unknown[],
  options: RemoteCallOptions,
): Promise<unknown> {
  // Nothing is sent before this runs, so a call that waits in fileCalls hasn't put its files on
  // the cloud yet.
  const call = (): Promise<unknown> => send(plugin, target, method, args, options)
  // Flattening goes one level deep: a file in a list counts, one in a list within a list doesn't.
  return args.flat().some((argument) => argument instanceof File) ? plugin.fileCalls.run(call) : call()
}

async function send(
  plugin: SyncDO,
  target: Document | DocumentClass,
  method: string,
  args: readonly unknown[],
  { childLevel = 0, loadRemotely }: RemoteCallOptions,
): Promise<unknown> {
  const command: Command = {
    id: 'remoteCall',
    met: method,
    args: await Promise.all(args.map((argument) => sendArgument(plugin.sync, argument))),
  }
  // A class goes by its name alone. A document goes as its DNA with loadRemotely, otherwise as its
  // present state, with childLevel 0 unless the caller asks for more.
  if (!(target instanceof Document)) command.class = target.schema.className
  else if (loadRemotely) command.dna = target.getDNA()
  else command.doc = target.intoJSON({ skipStatus: false, skipOriginals: false, childLevel })
  return plugin.sendCommand(command, { onlyReads: onlyReads(target, method) })
}

/** Whether the class has declared the operation so. */
export function onlyReads(target: Document | DocumentClass, method: string): boolean {
  // Only own entries count, so a method called 'toString' isn't looked up on Object.prototype.
  // Without a declaration the answer is false.
  const { cloud = {} } = target as { readonly cloud?: CloudOperations }
  return Object.hasOwn(cloud, method) && cloud[method]!.onlyReads === true
}
