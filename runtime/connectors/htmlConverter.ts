// Turns web pages and HTML texts into PDF files and pictures, in a browser without a window. The page gets nothing from
// private networks: whatever it asks for is fetched here, where each address is checked, and the browser has no
// connection of its own.

import { readFile } from 'node:fs/promises'
import type { Browser, BrowserContextOptions, Page, Route } from 'playwright-core'
import { generateUID36 } from '../../common/ids'
import { findChromium } from '../../common/programs'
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
const TIME_LIMIT = 30_000
const QUALITY = 80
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

  private async withPage<T>(work: (page: Page) => Promise<T>): Promise<T> {
    const browser = await launch()
    try {
      const context = await browser.newContext(CONTEXT)
      context.setDefaultTimeout(TIME_LIMIT)
      await context.route('**/*', (route) => this.answer(route))
      return await work(await context.newPage())
    } finally {
      await browser.close()
    }
  }

  private async answer(route: Route): Promise<void> {
    const address = route.request().url()
    const { application, fs, dttobj } = this.app
    if (/^(data|blob|about):/.test(address)) return route.continue()
    try {
      const own = `${application.serverUrl}/app/files/`
      if (address.startsWith(own)) {
        const path = fs
          .file(decodeURIComponent(new URL(address).pathname.slice('/app/files/'.length)))
          .getFullPath()
        return await (path ? route.fulfill({ body: await readFile(path) }) : route.abort())
      }
      if (route.request().method() !== 'GET') return await route.abort()
      const { type, bytes } = await downloadTyped(webAddress(address), openHostsOf(application))
      return await route.fulfill({ body: Buffer.from(bytes), ...(type && { contentType: type }) })
    } catch (error) {
      // The page goes without it, as in any browser.
      dttobj.addWarning('', `A page was converted without a part of it: ${String(error)}`)
      return route.abort()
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
