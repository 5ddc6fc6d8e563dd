// Makes the renderer with its device object and widgets. Every page does it in this way.

import { Client } from '../client'
import type { ClientOptions } from '../client'
import { Device } from '../widgets/base/device'
import { installBaseWidgets } from '../widgets/base/widgets'
import { installMobileWidgets } from '../widgets/ionic/install'
import { installLater } from '../widgets/later'
import { installSlider } from '../widgets/swiper/install'

export function createClient(options: Partial<ClientOptions> & Pick<ClientOptions, 'offline'>): Client {
  const client = new Client({
    createDevice: (owner) => new Device(owner, SHELL_ORIGINS),
    widgetSets: [installBaseWidgets, installMobileWidgets, installSlider, installLater],
    ...options,
  })
  // Outside scripts call the renderer when they are ready, and pages around this one use it, too.
  Object.assign(window, { Client: client })
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[data-late]')) {
    const show = (): string => (link.media = 'all')
    if (link.sheet) show()
    else link.addEventListener('load', show)
  }
  window.addEventListener('pagehide', ({ persisted }) => {
    for (const say of client.mainFrame?.lastWords ?? []) say()
    // The browser may keep the page and show it again later, with its session.
    if (!persisted) client.mainFrame?.onTerminate()
  })
  return client
}
