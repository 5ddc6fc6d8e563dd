// Tells the town's owner how people use the app, if he has named a statistics server.

import { openAnalytics } from '../../runtime'
import type { Session } from '../../runtime'
import { Main } from '../screens/navigation/main'

/** The cloud passes the records on. It alone has the key of that server. */
export async function recordUsage(session: Session): Promise<void> {
  const { analyticsServerUrl: serverUrl } = session.application.params
  if (!serverUrl || session.analytics) return
  session.analytics = await openAnalytics(session, { serverUrl, appName: session.sync!.appName })
  const screen = Main.of(session)?.stack.top
  if (screen) session.analytics.logPage(screen)
}
