// Writes the page that browsers open. One script holds the renderer and the application side, and a hash of the content is
// part of its name. The page lists all files that it needs at its start. So the browser loads them at once, and not one
// after the other.

import { build } from 'esbuild'
import type { Metafile, Plugin } from 'esbuild'
import { readFile, writeFile } from 'node:fs/promises'
import { join, relative, resolve } from 'node:path'

/** The entry point of the script. It has no file, because it only lists its parts. */
export const WHOLE_SCRIPT = 'whole page'

/** The namespace of our modules that are loaded later. */
const LATER = 'later'

/**
 * Maps, the field for addresses, and those for cards. Nothing moves in the app while a screen waits for its widgets, which a
 * network that has just gone never brings.
 */
const WIDGETS = [
  'client/widgets/gmap/install.ts',
  'client/widgets/ionic/rare.ts',
  'client/widgets/stripe/install.ts',
]

/** Large, and missed by few without a network: the colours of code, and what reads barcodes where the browser can't. */
const SPARED = /\/(ace-code|barcode-detector|zxing_reader)\b/

export interface WholePage {
  publicFolder: string
  template: () => Promise<string>
  /** The scripts of the application side, in the order in which the page of a native shell loads them. */
  scripts: readonly string[]
  /** Files that the page reads itself, relative to `client/`. */
  reads: readonly string[]
  fonts: readonly string[]
  /** The module with the screens that are loaded after the first one. */
  otherScreens: string
  /** Browsers may keep the app for times without a network. */
  isKept: boolean
  /** What the app's first screen shows is added to the page. */
  hasFirstLook: boolean
}

export const wholePage = (page: WholePage): Plugin => ({
  name: WHOLE_SCRIPT,
  setup(bundle) {
    bundle.onResolve({ filter: new RegExp(`^${WHOLE_SCRIPT}$`) }, ({ path }) => ({ path, namespace: path }))
    bundle.onLoad({ filter: /.*/, namespace: WHOLE_SCRIPT }, () => ({
      contents: [
        `import { startWith } from './client/page/startOffline'`,
        ...page.scripts.map(
          (script, index) => `import * as part${index} from ${JSON.stringify(resolve(script))}`,
        ),
        // Not from the module itself: the browser would parse all of it again for each stack that is written down.
        ...(page.isKept ? [`import { keepApp } from './client/cache/registration'`] : []),
        // The worker of the phone's database shares this script, and must not start the app once more.
        `if (globalThis.document) {`,
        ...(page.isKept ? ['keepApp()'] : []),
        `queueMicrotask(() => startWith([${page.scripts.map((_script, index) => `part${index}`).join()}]))`,
        '}',
      ].join('\n'),
      resolveDir: resolve('.'),
    }))
    // Whatever is loaded later imports the whole script. So what the page starts with is one chunk, and not one for each set of
    // later scripts that needs a part of it. On a slow network, each file takes a turn of its own. Packages share nothing with
    // the page, and may need the default exports of their parts, which would get lost here.
    bundle.onResolve({ filter: /^\./ }, async ({ path, kind, resolveDir }) => {
      if (kind !== 'dynamic-import' || resolveDir.includes('node_modules')) return undefined
      const file = await bundle.resolve(path, { kind: 'import-statement', resolveDir })
      return { ...file, path: relative('.', file.path), namespace: LATER }
    })
    bundle.onLoad({ filter: /.*/, namespace: LATER }, ({ path }) => ({
      contents: `import '${WHOLE_SCRIPT}'\nexport * from ${JSON.stringify(`./${path}`)}`,
      resolveDir: resolve('.'),
    }))
    bundle.onEnd(({ metafile }) => (metafile ? writePage(page, metafile) : undefined))
  },
})

async function writePage(
  { publicFolder, template, reads, fonts, otherScreens, hasFirstLook }: WholePage,
  metafile: Metafile,
): Promise<void> {
  const { outputs } = metafile
  const home = join(publicFolder, 'client')
  const address = (path: string): string => relative(home, resolve(path))
  const found = Object.entries(outputs).find(([, { entryPoint }]) => entryPoint?.startsWith(WHOLE_SCRIPT))
  // The build has failed, and says so itself.
  if (!found) return
  const [script, { cssBundle }] = found
  const chunks = importsOf(script, outputs)
  const bySize = [...chunks].sort((a, b) => outputs[b]!.bytes - outputs[a]!.bytes)
  const [preloader, starter] = await Promise.all(
    ['preloader', 'starter'].map((name) =>
      bundled(`client/${hasFirstLook ? 'firstLook' : 'page'}/${name}.ts`),
    ),
  )
  const start = [script, ...chunks]
  const later = (paths: readonly string[]): string[] => {
    const needed = new Set(paths.flatMap((path) => [path, ...importsOf(path, outputs)]))
    return [...needed].filter((path) => !start.includes(path))
  }
  const lists = {
    app: [script],
    parts: bySize,
    others: later(scriptsOf([otherScreens], outputs)),
    kept: later([...scriptsOf(WIDGETS, outputs), ...neededByCopies(script, metafile)]),
  }
  const addresses = Object.entries(lists).map(
    ([name, paths]) => `data-${name}="${paths.map(address).join(' ')}"`,
  )
  const head = [
    EARLY_SOCKET,
    `<base href="${relative(publicFolder, home)}/" />`,
    `<script ${addresses.join(' ')}>${preloader}</script>`,
    ...reads.map((path) => `<link rel="preload" as="fetch" crossorigin href="${path}" />`),
    PLATFORM_SHEET,
    ...fonts.map((path) => `<link rel="preload" as="font" crossorigin href="${path}" />`),
    `<style>${cssBundle ? (await readFile(cssBundle, 'utf8')).replace(/\/\*#.*\*\//, '').trim() : ''}</style>`,
  ]
  const page = (await template())
    .replace(/.*PAGE\.(css|js).*\n/g, '')
    .replace('<title>', () => `${head.join('\n    ')}\n    <title>`)
    .replace('  </body>', () => `    <script>${starter}</script>\n  </body>`)
  await writeFile(join(publicFolder, 'index.html'), page)
}

/** The scripts that begin with these modules, which are loaded later. */
function scriptsOf(modules: readonly string[], outputs: Metafile['outputs']): string[] {
  const entries = modules.map((module) => `${LATER}:${module}`)
  return Object.keys(outputs).filter((path) => entries.includes(outputs[path]!.entryPoint ?? ''))
}

/** The sets of widgets that an app with copies of documents uses. It is opened without a network, too. */
export function setsInCopies({ inputs }: Pick<Metafile, 'inputs'>): ReadonlySet<string> | undefined {
  if (!('runtime/channel/copies/phoneCopies.ts' in inputs)) return undefined
  return new Set(
    Object.keys(inputs).flatMap((name) => /^runtime\/view\/sets\/(\w+)\.ts$/.exec(name)?.[1] ?? []),
  )
}

/** All that such an app may load later: its database, what takes pictures, its own screens, widgets that nobody has seen before. */
function neededByCopies(script: string, { inputs, outputs }: Metafile): string[] {
  const sets = setsInCopies({ inputs })
  if (!sets) return []
  const isSpared = (path: string): boolean => {
    const name = outputs[path]!.entryPoint ?? path
    const [, set] = /client\/widgets\/(\w+)\/install\.ts$/.exec(name) ?? []
    return set ? !sets.has(set) : SPARED.test(name)
  }
  const found = new Set([script])
  for (const path of found)
    for (const { path: next } of outputs[path]!.imports)
      if (next in outputs && !isSpared(next)) found.add(next)
  return [...found]
}

/** The text of a script that is part of the page. */
export async function bundled(script: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [script],
    bundle: true,
    write: false,
    minify: true,
    format: 'iife',
    target: 'es2022',
  })
  return outputFiles[0]!.text.trim()
}

/** The scripts that the browser loads together with this one. */
function importsOf(script: string, outputs: Metafile['outputs'], found = new Set<string>()): Set<string> {
  for (const { path, kind } of outputs[script]?.imports ?? []) {
    if (kind !== 'import-statement' || found.has(path)) continue
    found.add(path)
    importsOf(path, outputs, found)
  }
  return found
}

/**
 * Opens a web socket to the cloud and joins it while the scripts are still loading. The first connection of the application
 * side takes it over: see runtime/channel/phone/earlySocket.ts.
 */
const EARLY_SOCKET = `<script>
      {
        const socket = new WebSocket(location.origin.replace('http', 'ws') + '/socket.io/?EIO=4&transport=websocket')
        const heard = []
        socket.onmessage = (message) => heard.push(message) === 1 && socket.send('40')
        window.earlySocket = { socket, heard }
      }
    </script>`

/**
 * Loads the widgets' style sheet for this platform. The page recognises an iPhone or iPad as the device object does. The
 * browser reads the sheet as if it were for paper, and the app only switches it on: see client/loading/fileLoaders.ts.
 */
const PLATFORM_SHEET = `<script>
      {
        const sheet = document.createElement('link')
        const isApple = navigator.maxTouchPoints > 0 && /Mac OS X/.test(navigator.userAgent)
        Object.assign(sheet, { rel: 'preload', as: 'style', href: isApple ? 'ionic/ios.css' : 'ionic/md.css' })
        sheet.onload = () => {
          sheet.onload = null
          Object.assign(sheet, { rel: 'stylesheet', media: 'print' })
          document.head.append(sheet)
        }
        document.head.append(sheet)
      }
    </script>`
