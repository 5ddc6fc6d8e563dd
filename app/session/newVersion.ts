// The app may be renewed on the cloud while a browser still shows the old page. The old page goes on as long as all works.
// It is loaded again at the start screen, where nothing typed is lost, and when something fails.

import type { Session } from '../../runtime'

/** The version for which the page was loaded again. If that has changed nothing, it isn't tried again. */
const COOKIE = 'vykVersion'

/** Native shells bring their own version of the app, which they renew themselves. */
export function hasOldPage({ application, sync, device, cookies }: Session): boolean {
  const [own, cloud] = [application.info.buildVersion, sync?.cloudVersion]
  return Boolean(own && cloud) && own !== cloud && !device.isInsideShell() && cookies[COOKIE] !== cloud
}

export function loadNewPage(session: Session): void {
  session.setCookie(COOKIE, session.sync!.cloudVersion, { exdays: 1 })
  session.reloadPage()
}
