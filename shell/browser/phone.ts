// In a browser the launcher has no phone around it. This gives it what it needs of one.

import { Filesystem } from '@capacitor/filesystem'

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
  await serviceWorker.register(WORKER)
  if (!serviceWorker.controller) await controlled
}
