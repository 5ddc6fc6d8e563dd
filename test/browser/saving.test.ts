// `npm run dev`, from a click on the page to the change that somebody has saved.

import { chmod, cp, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../support/browser'
import { newWindow, openDevelopmentPage } from '../support/developmentPage'
import { startProgram } from '../support/program'

/** These aren't copied with the project. */
const OTHERS = new Set(['.git', 'data', 'dist', 'node_modules'])

test('whoever clicks a button, and changes the line that is named, sees that at once', async () => {
  const project = await mkdtemp(join(tmpdir(), 'project-'))
  onTestFinished(() => rm(project, { recursive: true, force: true }))
  // The database has another user.
  await chmod(project, 0o755)
  const sources = (await readdir('.')).filter((name) => !OTHERS.has(name))
  await Promise.all(sources.map((name) => cp(name, join(project, name), { recursive: true })))
  await symlink(resolve('node_modules'), join(project, 'node_modules'))
  const server = startProgram('sh', ['-c', `cd "${project}" && exec node --import tsx tools/dev/run.ts`], {
    PORT: '0',
    DATA_DIR: join(project, 'data'),
  })
  onTestFinished(() => server.stop('SIGTERM'))
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await newWindow(browser)
  // The second answer is that of a server that can't start.
  const answer = await server.says(/(http:.*)\/client\/preview|(?=The next change starts it again)/)
  expect(answer, server.output).toBeDefined()
  const app = await openDevelopmentPage(page, answer, { panel: 'Edit' })

  await app.getByText('Chiudi').click()
  await app.getByText('Vedi tutto').click()
  const [name = '', line] = (await page.getByText(/^app\/.*:\d+$/).innerText()).split(':')
  const file = join(project, name)
  const lines = (await readFile(file, 'utf8')).split('\n')
  const at = lines.findIndex((text, index) => index >= Number(line) - 1 && text.includes("'Vedi tutto'"))
  expect(at - Number(line)).toBeLessThan(3)
  const save = (text: string): Promise<void> => writeFile(file, lines.with(at, text).join('\n'))

  await save("label: 'Guarda tutto',")
  await app.getByText('Guarda tutto').waitFor()
  await save("label: 'Guarda tutto")
  await page.getByText('Unterminated string literal').waitFor()
  await save("label: 'Mostra tutto',")
  await app.getByText('Mostra tutto').waitFor()
  await page.getByText('Unterminated string literal').waitFor({ state: 'hidden' })
}, 600_000)
