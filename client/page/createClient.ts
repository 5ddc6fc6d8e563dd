// The renderer as every page sets it up: with its device object and the widgets.

import { Client } from '../client'
import type { ClientOptions } from '../client'
import { Device } from '../objects/base/device'
import { installBaseWidgets } from '../objects/base/widgets'
import { installMobileWidgets } from '../objects/ionic/install'
import { installLater } from '../objects/later'
import { installSlider } from '../objects/swiper/install'

export function createClient(options: Partial<ClientOptions> & Pick<ClientOptions, 'offline'>): Client {
  const client = new Client({
    createDevice: (owner) => new Device(owner, SHELL_ORIGINS),
    widgetSets: [installBaseWidgets, installMobileWidgets, installSlider, installLater],
    ...options,
  })
  // Outside scripts call it when they are ready, and pages that hold this one reach the renderer here.
  Object.assign(window, { Client: client })
  window.addEventListener('pagehide', ({ persisted }) => {
    // A page that the browser keeps comes back as it was, with its session.
    if (!persisted) client.mainFrame?.onTerminate()
  })
  return client
}
