// The steps between the app's screens. Where the page has an old version, or is loaded again, its user goes on.

import { NavigationStack, toError } from '../../../runtime'
import type { OpenScreen } from '../../../runtime'
import { hasOldPage, loadNewPage } from '../../session/newVersion'
import { keepScreens } from '../../session/openScreens'
import { CARICAMENTO, fxNonDisponibile, SENZA_RETE, showToast, whileWaiting } from '../shared/messages'

/** The start screens. A tenant with a single shop starts with that. */
const START: ReadonlySet<unknown> = new Set(['Home', 'Negozio'])

export class TownStack extends NavigationStack {
  protected override async load(name: string): Promise<boolean> {
    const { app } = this
    try {
      await whileWaiting(app, CARICAMENTO, () => super.load(name))
    } catch (error) {
      app.dttobj.addException('', toError(error))
      if (hasOldPage(app)) loadNewPage(app)
      else showToast(app, SENZA_RETE)
      return false
    }
    const isThere = app.application.classes.get(name) !== undefined
    // The page was loaded again with a version that has lost the screen.
    if (!isThere) await fxNonDisponibile(app)
    return isThere
  }

  protected override keep(open: readonly OpenScreen[]): void {
    keepScreens(this.app, open)
  }

  protected override rest(): void {
    if (this.length === 1 && START.has(this.top!.className) && hasOldPage(this.app)) loadNewPage(this.app)
  }
}
