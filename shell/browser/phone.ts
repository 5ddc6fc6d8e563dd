// In a browser the launcher has no phone around it. This gives it what it needs of one.

import { Filesystem } from '@capacitor/filesystem'
import { loadScripts } from '../../common/lostScripts'

const WORKER = 'files.js'

/** What the worker asks for. The answer goes to the port that comes with it. */
export interface FileQuestion {
  /** As the file plugin names the file. */
  uri: string
}

export async function playPhone(): Promise<void> {
  document.documentElement.classList.add('played')
  await serveFiles()
}

/** The worker answers requests for installed files with what it gets from here. */
async function serveFiles(): Promise<void> {
  // Browsers have workers only for sites that nobody can listen to, or on the own machine.
  const { serviceWorker } = navigator
  if (!serviceWorker) return
  serviceWorker.addEventListener('message', ({ data, ports }: MessageEvent<FileQuestion>) => {
    Filesystem.readFile({ path: data.uri }).then(
      (file) => ports[0]?.postMessage(file.data),
      () => ports[0]?.postMessage(null),
    )
  })
  serviceWorker.startMessages()
  const controlled = new Promise((resolve) =>
    serviceWorker.addEventListener('controllerchange', resolve, { once: true }),
  )
  const { active } = await loadScripts(() => serviceWorker.register(WORKER))
  if (serviceWorker.controller) return
  // Somebody has loaded the page past the browser's cache. The worker takes such a page only when it is asked to.
  active?.postMessage('take this page', [])
  await controlled
}
