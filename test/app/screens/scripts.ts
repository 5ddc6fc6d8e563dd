// A screen that needs three scripts. One comes late, one is missing, and one never says that it is ready. The
// application side answers the requests for them.

import type { RequirementList } from '../../../common/screens'
import { box, screenOf } from '../../../runtime'
import type { Session } from '../../../runtime'

export class Scripts extends screenOf('Scripts', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'Eccoci lo stesso' }),
      text: box({
        tag: 'p',
        text: 'Questa pagina ha chiesto tre script: uno lento, uno che manca e uno che non risponde mai.',
      }),
    },
  }),
}) {
  override requirements: RequirementList = {
    '/?mode=rest&script=slow': { type: 'jc', name: 'slow' },
    '/?mode=rest&script=missing': { type: 'jc', name: 'missing' },
    '/?mode=rest&script=silent&callback=Client.callback': { type: 'jc', name: 'silent' },
  }
}

/** Milliseconds until each script is sent. The scripts do nothing. */
const DELAYS: ReadonlyMap<string | undefined, number> = new Map([
  ['slow', 1500],
  ['silent', 0],
])

export async function sendScript(session: Session, name: string | undefined): Promise<void> {
  const delay = DELAYS.get(name)
  if (delay === undefined) {
    session.sendResponse(404, 'There is no such script')
    return
  }
  await session.sleep(delay)
  session.sendResponse(200, '', { 'content-type': 'text/javascript' })
}
