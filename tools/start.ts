// `npm start`: builds everything and serves the app.

import { buildAll, publicFolder } from './build'
import { servePages } from './pageServer'

const settings = { shellOrigins: process.env.SHELL_ORIGINS }
await buildAll(settings)
const port = Number(process.env.PORT ?? 8080)
try {
  const { origin } = await servePages({ ...settings, folder: publicFolder(settings), port })
  console.log(`The app is ready at ${origin}/`)
} catch (error) {
  console.error(`The app can't be served on port ${port}: ${String(error)}`)
  process.exitCode = 1
}
