// Opens the launcher's own addresses: "scheme://APP?name=value" starts an app with these parameters.

import { inBackground } from '../launcher/background'
import type { Launcher } from '../launcher/launcher'

const INSTALL = 'eacinstall'
const ADDRESS = /^.+?:\/\/([^?]*)\??(.*)$/s

export function openUrl(launcher: Launcher, url: string): void {
  const [, command = '', query = ''] = (ADDRESS.exec(url) ?? []).map((part) => part?.trim())
  // The texts are passed on as they are.
  const pairs = query.split('&').map((pair) => /^([^=]*)(?:=(.*))?$/s.exec(pair)!.slice(1))
  const parameters = Object.fromEntries(pairs as [string, string | undefined][])
  const app = launcher.apps.get(command)
  if (app) inBackground(app.start(parameters))
  else if (command.toLowerCase() === INSTALL && launcher.configuration.eacInstallCmd)
    inBackground(install(launcher, parameters))
}

/** The account service tells which app a link stands for. */
async function install(
  launcher: Launcher,
  parameters: Readonly<Record<string, string | undefined>>,
): Promise<void> {
  const record = await launcher.account.findApp(parameters)
  if (!record) return
  await launcher.takeRecords([record], launcher.configuration.eacInstallCmd!)
  const app = launcher.apps.get(record.name)
  if (!app) return
  Object.assign(app.config, { beta: true, removable: true })
  app.update()
  launcher.apps.save()
  launcher.pages.showApps()
}
