// Turns web pages and HTML texts into PDF files and pictures, in a browser without a window. The page gets nothing from
// private networks: whatever it asks for is fetched here, where each address is checked, and the browser has no
// connection of its own.

import { readFile } from 'node:fs/promises'
import type { Browser, BrowserContextOptions, Page, Request, Route } from 'playwright-core'
import { generateUID36 } from '../../common/ids'
import { findChromium } from '../../common/programs'
import { within } from '../../common/within'
import type { Application } from '../application/application'
import { WorkPlaces } from '../../common/workPlaces'
import { toError } from '../errors/exceptions'
import { File } from '../fs/file'
import { Url } from '../fs/url'
import type { Session } from '../session/session'
import { downloadTyped } from './download'
import { optionalPackage } from '../errors/optionalPackage'
import { openHostsOf } from './request'

/** `omitBackground`: also a PDF is then printed without backgrounds. */
export interface ConversionOptions extends PrintOptions, CaptureOptions {
  /** Milliseconds for the page's own scripts. */
  delay?: number
  fileType?: 'pdf' | 'png' | 'jpeg'
  outputFile?: File
}

interface PrintOptions {
  scale?: number
  displayHeaderFooter?: boolean
  headerTemplate?: string
  footerTemplate?: string
  printBackground?: boolean
  landscape?: boolean
  pageRanges?: string
  format?: string
  margin?: { top?: string; right?: string; bottom?: string; left?: string }
  preferCSSPageSize?: boolean
}

interface CaptureOptions {
  quality?: number
  fullPage?: boolean
  omitBackground?: boolean
}

export const fileTypes = { PDF: 'pdf', PNG: 'png', JPEG: 'jpeg' } as const

const MARGIN = { top: '1cm', right: '1cm', bottom: '1cm', left: '1cm' }
const PRINT: PrintOptions = { scale: 1, printBackground: true, format: 'A4', margin: MARGIN }
const PRINT_NAMES = [
  'scale',
  'displayHeaderFooter',
  'headerTemplate',
  'footerTemplate',
  'printBackground',
  'landscape',
  'pageRanges',
  'format',
  'margin',
  'preferCSSPageSize',
] as const
const TIME_LIMIT = 20_000
/** Milliseconds for the whole work with a page, whatever its scripts do. */
const WHOLE_LIMIT = 60_000
/** Bytes of all parts of a page. */
const MOST_BYTES = 100 * 1024 * 1024
/** Parts that are loaded at once. Each may be large. */
const AT_ONCE = 6
const QUALITY = 80
/** Browsers of one process. Each takes a few hundred megabytes. */
const BROWSERS = 2
/** Pages that are converted or wait for it. The last one would otherwise wait for many minutes. */
const MOST_PAGES = 20
const queues = new WeakMap<Application, ConversionQueue>()
/** Nobody listens there, so the browser can't reach anybody by itself. */
const NO_NETWORK = ['--proxy-server=127.0.0.1:9', '--proxy-bypass-list=<-loopback>']
const NO_CALLS = '--force-webrtc-ip-handling-policy=disable_non_proxied_udp'
const CONTEXT: BrowserContextOptions = { serviceWorkers: 'block', acceptDownloads: false }

export class HTMLConverter {
  constructor(private readonly app: Session) {
    if (app.application.isOffline()) throw new Error('Only the cloud converts pages')
  }

  /** The page as it is after its scripts have run. */
  async getHTML(url: string | Url, { delay = 0 }: { delay?: number } = {}): Promise<string> {
    if (typeof url !== 'string' && !(url instanceof Url)) throw new Error('Url must be a string or an Url')
    const address = typeof url === 'string' ? url : url.url
    return this.withPage(async (page) => {
      await page.goto(webAddress(address))
      await page.waitForTimeout(delay)
      return page.content()
    })
  }

  /** `source`: an address, HTML text, or a file with such a text. */
  async convertHTML(source: string | Url | File, options: ConversionOptions = {}): Promise<File> {
    const { delay = 0, fileType = 'pdf', outputFile } = options
    if (outputFile && !(outputFile instanceof File)) throw new Error('outputFile must be a File')
    const output = outputFile ?? this.app.fs.file(`${generateUID36()}.${fileType}`, 'temp')
    const content = await this.withPage(async (page) => {
      await open(page, source)
      await page.waitForTimeout(delay)
      return fileType === 'pdf' ? page.pdf(printOptions(options)) : capture(page, fileType, options)
    })
    await output.writeContent(content)
    return output
  }

  private withPage<T>(work: (page: Page) => Promise<T>): Promise<T> {
    const { application } = this.app
    const queue = queues.get(application) ?? new ConversionQueue()
    queues.set(application, queue)
    return queue.run(() => this.openPage(work))
  }

  private async openPage<T>(work: (page: Page) => Promise<T>): Promise<T> {
    const browser = await launch()
    const parts = new PageParts(this.app)
    try {
      const context = await browser.newContext(CONTEXT)
      context.setDefaultTimeout(TIME_LIMIT)
      // The page is printed already.
      await context.addInitScript('window.print = () => {}')
      await context.route('**/*', (route) => parts.answer(route))
      const late = `The page was not ready after ${WHOLE_LIMIT / 1000} seconds`
      return await within(WHOLE_LIMIT, context.newPage().then(work), late)
    } catch (error) {
      // The browser's own errors go on with all that it has tried.
      throw parts.missingPage ?? new Error(toError(error).message.split('\nCall log')[0])
    } finally {
      parts.close()
      await browser.close()
    }
  }
}

class ConversionQueue {
  private readonly places = new WorkPlaces(BROWSERS)
  private pages = 0

  async run<T>(convert: () => Promise<T>): Promise<T> {
    if (this.pages >= MOST_PAGES) throw new Error('Too many pages are being converted. Try again in a minute')
    this.pages++
    try {
      return await this.places.run(convert)
    } finally {
      this.pages--
    }
  }
}

/** Answers what one page asks for. */
class PageParts {
  /** Why the page itself could not be loaded. */
  missingPage: Error | undefined
  private bytes = 0
  private loading = 0
  private isClosed = false
  private readonly waiting: (() => void)[] = []

  constructor(private readonly app: Session) {}

  /** The browser is gone, and nobody waits for the answers any more. */
  close(): void {
    this.isClosed = true
    for (const go of this.waiting.splice(0)) go()
  }

  async answer(route: Route): Promise<void> {
    const request = route.request()
    if (/^(data|blob|about):/.test(request.url())) return route.continue()
    try {
      const content = await this.inTurn(() => this.load(request))
      if (!this.isClosed) await route.fulfill(content)
    } catch (thrown) {
      if (this.isClosed) return
      const error = toError(thrown)
      if (request.isNavigationRequest() && !request.frame().parentFrame()) this.missingPage = error
      // The page goes without it, as in any browser.
      this.app.dttobj.addWarning('', `A page was converted without a part of it: ${error.message}`)
      await route.abort()
    }
  }

  private async load(request: Request): Promise<{ body: Buffer; contentType?: string }> {
    const { application, fs } = this.app
    const address = request.url()
    const own = `${application.serverUrl}/app/files/`
    if (address.startsWith(own)) {
      const path = fs
        .file(decodeURIComponent(new URL(address).pathname.slice('/app/files/'.length)))
        .getFullPath()
      if (!path) throw new Error(`There is no file ${address}`)
      return { body: await readFile(path) }
    }
    if (request.method() !== 'GET') throw new Error('A page may only read')
    if (this.bytes > MOST_BYTES) throw new Error(`Its parts have more than ${MOST_BYTES} bytes`)
    const { type, bytes } = await downloadTyped(webAddress(address), openHostsOf(application))
    this.bytes += bytes.length
    return { body: Buffer.from(bytes), ...(type && { contentType: type }) }
  }

  private async inTurn<T>(work: () => Promise<T>): Promise<T> {
    if (this.loading === AT_ONCE) await new Promise<void>((go) => this.waiting.push(go))
    else this.loading++
    try {
      if (this.isClosed) throw new Error('The page is closed')
      return await work()
    } finally {
      const next = this.waiting.shift()
      if (next) next()
      else this.loading--
    }
  }
}

async function launch(): Promise<Browser> {
  const { chromium } = await optionalPackage(
    () => import('playwright-core'),
    'playwright-core',
    'Converting pages',
  )
  const executablePath = findChromium()
  if (!executablePath)
    throw new Error('Converting pages needs Chromium. The setting CHROMIUM names one that is not on the PATH')
  return chromium.launch({
    executablePath,
    args: [...NO_NETWORK, NO_CALLS],
    // The browser doesn't start with its protection when root runs it.
    chromiumSandbox: process.getuid?.() !== 0,
    timeout: TIME_LIMIT,
  })
}

async function open(page: Page, source: string | Url | File): Promise<void> {
  if (source instanceof File) await page.setContent(await source.readAll())
  else if (source instanceof Url) await page.goto(webAddress(source.url))
  else if (/^http/i.test(source)) await page.goto(webAddress(source))
  else await page.setContent(source)
}

function webAddress(address: string): string {
  if (!/^https?:\/\//i.test(address)) throw new Error(`${address} is no address of the web`)
  return address
}

function printOptions(options: ConversionOptions): PrintOptions {
  const given = PRINT_NAMES.filter((name) => options[name] !== undefined).map((name) => [name, options[name]])
  return { ...PRINT, printBackground: !options.omitBackground, ...Object.fromEntries(given) }
}

function capture(page: Page, type: 'png' | 'jpeg', options: ConversionOptions): Promise<Buffer> {
  const { fullPage = false, omitBackground = false, quality = QUALITY } = options
  return page.screenshot({ type, fullPage, omitBackground, ...(type === 'jpeg' && { quality }) })
}

/** The older name, with its own options. Apps should use `HTMLConverter`. */
export class PhantomJS {
  private readonly htmlConverter: HTMLConverter

  constructor(app: Session) {
    app.dttobj.addWarning('', 'PhantomJS is deprecated; use HTMLConverter instead')
    this.htmlConverter = new HTMLConverter(app)
  }

  /** `delay`: in seconds. */
  getHTML(url: string | Url, { delay = 0 }: { delay?: number } = {}): Promise<string> {
    return this.htmlConverter.getHTML(url, { delay: delay * 1000 })
  }

  render(
    source: string | Url | File,
    outputFile?: File,
    { delay = 0, layout, ...options }: ConversionOptions & { layout?: PageLayout } = {},
  ): Promise<File> {
    const { format, orientation, margin } = layout ?? {}
    return this.htmlConverter.convertHTML(source, {
      ...options,
      delay: delay * 1000,
      ...(outputFile && { outputFile }),
      ...(format && { format }),
      ...(orientation && { landscape: orientation === 'landscape' }),
      ...(margin && { margin }),
    })
  }
}

interface PageLayout {
  format?: string
  orientation?: string
  margin?: NonNullable<PrintOptions['margin']>
}
