// The page that browsers open. Where the application tells what its first screen shows, the page already holds that, and
// people see and tap it while the scripts load. Otherwise it is the same page without it.

import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import type { FirstLooks } from '../../common/hostProtocol'
import { within } from '../../common/within'
import type { PageHeaders } from './pagePolicy'

/** Milliseconds after which the application is asked for a new look. */
const FRESH_FOR = 20_000
/** Milliseconds after which a look is too old to be shown while the new one is on its way. */
const SHOWN_FOR = 60_000
/** Milliseconds for which a visitor then waits. On a slow phone he waits some seconds longer without the look. */
const PATIENCE = 400
/** The build writes this where the look belongs. */
const PLACE = '<!-- first look -->'

type Platform = keyof FirstLooks

interface SentPage {
  readonly tag: string
  readonly headers: Readonly<Record<string, string>>
  readonly br: Promise<Buffer>
  readonly gzip: Promise<Buffer>
  readonly plain: Buffer
}

export class FirstPage {
  private pages: Partial<Record<Platform, SentPage>> = {}
  private askedAt = -Infinity
  private answeredAt = -Infinity
  private answer: Promise<void> = Promise.resolve()
  private onAnswer: () => void = () => undefined
  private templates: FirstLooks | undefined

  constructor(
    private readonly pagesFolder: string,
    /** Sends the question to the application. False when nobody can answer it now. */
    private readonly ask: () => boolean,
    private readonly headersOf: PageHeaders,
  ) {
    this.readAgain()
  }

  /** Goes on with the pages as they are now. */
  readAgain(): void {
    const read = (platform: Platform): string =>
      readFileSync(join(this.pagesFolder, `first-${platform}.html`), 'utf8')
    this.templates = existsSync(this.pagesFolder) ? { ios: read('ios'), md: read('md') } : undefined
    this.pages = {}
    this.askedAt = this.answeredAt = -Infinity
  }

  /** False when the page must be sent without a look. */
  async send(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    await this.refresh()
    const page = this.pages[/iPhone|iPad|iPod/.test(request.headers['user-agent'] ?? '') ? 'ios' : 'md']
    if (!page) return false
    const accepted = request.headers['accept-encoding'] ?? ''
    const encoding = (['br', 'gzip'] as const).find((one) =>
      new RegExp(`\\b${one}\\b(?!;q=0)`).test(accepted),
    )
    const headers = {
      ...page.headers,
      'cache-control': 'no-cache',
      'x-content-type-options': 'nosniff',
      etag: page.tag,
      vary: 'accept-encoding, user-agent',
    }
    if (request.headers['if-none-match'] === page.tag) {
      response.writeHead(304, headers).end()
      return true
    }
    const body = encoding ? await page[encoding] : page.plain
    response.writeHead(200, {
      ...headers,
      'content-type': 'text/html; charset=utf-8',
      'content-length': body.length,
      ...(encoding && { 'content-encoding': encoding }),
    })
    response.end(request.method === 'HEAD' ? undefined : body)
    return true
  }

  /** The application has answered. */
  take(looks: FirstLooks | undefined): void {
    const { templates } = this
    const fill = (platform: Platform): SentPage | undefined =>
      looks &&
      templates &&
      this.made(
        templates[platform].replace(PLACE, () => looks[platform]),
        platform,
      )
    this.pages = { ios: fill('ios'), md: fill('md') }
    this.answeredAt = performance.now()
    this.onAnswer()
  }

  /** Asks for a new look when it is time. Resolves when there is one that can be shown, or none in time. */
  private async refresh(): Promise<void> {
    const now = performance.now()
    const isOld = now - this.answeredAt > SHOWN_FOR
    if (isOld) this.pages = {}
    if (now - this.askedAt > FRESH_FOR) {
      this.askedAt = now
      this.answer = new Promise((resolve) => (this.onAnswer = resolve))
      if (!this.ask()) this.onAnswer()
    }
    if (isOld) await within(PATIENCE, this.answer)
  }

  private made(text: string, platform: Platform): SentPage {
    const tag = `"${createHash('sha256').update(text).digest('base64url').slice(0, 22)}"`
    const known = this.pages[platform]
    if (known?.tag === tag) return known
    const plain = Buffer.from(text)
    return { tag, headers: this.headersOf(text), plain, br: compress.br(plain), gzip: compress.gzip(plain) }
  }
}

const compress = {
  br: (text: Buffer): Promise<Buffer> =>
    promisify(brotliCompress)(text, { params: { [constants.BROTLI_PARAM_QUALITY]: 11 } }),
  gzip: (text: Buffer): Promise<Buffer> => promisify<Buffer, Buffer>(gzip)(text),
}
