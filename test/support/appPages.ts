// The app's pages, built and served as `npm start` serves them.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildAll, publicFolder } from '../../tools/build'
import { servePages } from '../../tools/pageServer'
import type { PageServer } from '../../tools/pageServer'

export async function startPages(): Promise<PageServer> {
  const folder = await mkdtemp(join(tmpdir(), 'pages-'))
  await buildAll({ folder })
  const server = await servePages({ folder: publicFolder({ folder }), port: 0 })
  return {
    origin: server.origin,
    async close() {
      await server.close()
      await rm(folder, { recursive: true })
    },
  }
}
