// Tells the page around the app whether its user has solved a task.

import type { Session } from './session'

export const Academy = {
  verifyOK(session: Session): void {
    session.sendCommands([{ obj: 'app-academy', id: 'verifyOK' }])
  },

  verifyKO(session: Session, message = ''): void {
    session.sendCommands([{ obj: 'app-academy', id: 'verifyKO', txt: message }])
  },
}
