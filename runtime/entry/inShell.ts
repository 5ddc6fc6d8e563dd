// What the application side has more in a native shell. Only the page that shells open loads this script.

import type { Application } from '../application/application'
import { FILE_SERVICE, ShellDriver } from '../fs/browser/shellDriver'

export function register(application: Application): void {
  application.onShellReport = (session, report) => {
    for (const name of ['launcherID', 'launcherName', 'launcherVersion'])
      if (report[name]) application.info[name] = report[name]
    if (application.fileDriver instanceof ShellDriver) return
    // The phone keeps files better than the page's own storage, and asks sites that pages may not ask.
    const driver = new ShellDriver((cnt) => session.sendCommands([{ obj: FILE_SERVICE, id: 'exec', cnt }]))
    for (const id of [driver.id, FILE_SERVICE]) session.eleMap.set(id, driver)
    application.fileDriver = driver
  }
}
