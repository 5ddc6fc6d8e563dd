// Offers people who use the app in a phone's browser to open it, or to get it from the store.

import { panelWidgets } from '../../../common/widgets/panels'
import type { PropertiesOf } from '../../../common/widgetTable'
import { abs, declareProperties, Element } from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { givenRecord } from '../kit/givenRecord'
import { takenProperties } from '../kit/takenProperties'
import { ownWords } from '../kit/ownWords'

/** The browser needs so long to leave for the app. If the page is still seen then, the app isn't there. */
const UNTIL_STORE = 750
const CLOSED = 'appBannerClosed'
const DAY = 86_400_000
const properties = declareProperties<AppBanner>({
  ...takenProperties(panelWidgets.AppBanner, ({ settings }: AppBanner, name, value) => {
    Object.assign(settings, { [name]: value })
  }),
  visible: (banner, isShown: unknown) => (banner.bar.hidden = isShown === false),
})

/** Texts for which there are properties, too, and how long the banner stays away after it was closed or used. */
type BannerOptions = PropertiesOf<typeof panelWidgets.AppBanner> & {
  readonly daysHidden?: number
  readonly daysReminder?: number
}

export class AppBanner extends Element {
  readonly settings: PropertiesOf<typeof panelWidgets.AppBanner> = {}
  readonly bar = create('div', 'app-banner')
  private readonly second = document.createElement('meta')

  override get properties(): PropertyTable {
    return properties
  }

  /** Browsers read these tags themselves. */
  protected override createNode(): HTMLElement {
    const node = document.createElement('meta')
    node.name = 'apple-itunes-app'
    this.second.name = 'google-play-app'
    return node
  }

  override getRootObject(): HTMLElement {
    return this.bar
  }

  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    const { argument, gplayAppId, itunesAppId } = this.settings
    const content = (id: string | null | undefined): string =>
      [id && `app-id=${id}`, argument && `app-argument=${argument}`].filter(Boolean).join(', ')
    ;(this.domObj as HTMLMetaElement).content = content(itunesAppId)
    this.second.content = content(gplayAppId)
    document.head.append(this.domObj, this.second)
    this.draw()
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    for (const node of [this.domObj, this.second, this.bar]) node.remove()
    super.close(firstLevel, triggerAnimation)
  }

  private get platform(): string {
    const { device } = this.client.mainFrame
    return this.settings.force ?? (device.isMobile ? device.operatingSystem : '')
  }

  private draw(): void {
    const options = givenRecord(this.settings.options) as BannerOptions | undefined
    const { author, button, icon, price, title } = { ...options, ...this.settings }
    const store = this.store()
    if (!store || sessionStorage.getItem(CLOSED) || Number(localStorage.getItem(CLOSED)) > Date.now()) {
      this.bar.replaceChildren()
      return
    }
    const close = create('button', 'app-banner__close', '×')
    close.ariaLabel = ownWords('Chiudi')
    close.addEventListener('click', () => {
      sessionStorage.setItem(CLOSED, '1')
      stayAway(options?.daysHidden)
      this.bar.replaceChildren()
    })
    const open = create('a', 'app-banner__open', button ?? 'Open')
    const intent = this.intent()
    open.href = intent ?? store
    open.addEventListener('click', (event) => {
      stayAway(options?.daysReminder)
      const question = `${button ?? 'Open'} ${title ?? 'the app'} on the App Store?`
      if (!intent) this.open(event, store, question)
    })
    const picture = icon ? [Object.assign(create('img'), { alt: '', src: abs(this.client, icon) })] : []
    const texts = [title, author, price].filter((text): text is string => Boolean(text))
    const about = create('div', 'app-banner__text', ...texts.map((text) => create('div', '', text)))
    this.bar.replaceChildren(close, ...picture, about, open)
  }

  private store(): string | undefined {
    const { gplayAppId, itunesAppId } = this.settings
    if (this.platform === 'ios' && itunesAppId)
      return `https://apps.apple.com/app/id${encodeURIComponent(itunesAppId)}`
    if (this.platform === 'android' && gplayAppId)
      return `https://play.google.com/store/apps/details?id=${encodeURIComponent(gplayAppId)}`
    if (this.platform === 'windows') return windowsStore() ?? this.settings.argument ?? undefined
    return undefined
  }

  /** With this address, Chrome has the phone open the app, or the store where the app is missing. */
  private intent(): string | undefined {
    const { argument, gplayAppId } = this.settings
    const { browserName, operatingSystem } = this.client.mainFrame.device
    const [scheme, rest] = argument?.split('://') ?? []
    if (operatingSystem !== 'android' || browserName !== 'Chrome' || !gplayAppId || !rest) return undefined
    return `intent://${rest}#Intent;scheme=${scheme};package=${gplayAppId};end`
  }

  /** Tries the installed app first. Whoever has come to it isn't sent to the store. */
  private open(event: Event, store: string, question: string): void {
    const { argument } = this.settings
    const { isMobile, operatingSystem } = this.client.mainFrame.device
    if (!argument || !isMobile) return
    event.preventDefault()
    const toStore = setTimeout(() => {
      // An iPhone asks first whether it shall open the app, and may still wait for the answer.
      if (operatingSystem !== 'ios' || confirm(question)) location.assign(store)
    }, UNTIL_STORE)
    document.addEventListener('visibilitychange', () => clearTimeout(toStore), { once: true })
    location.assign(argument)
  }
}

/** Pages name their app for Windows in a tag of this kind. */
function windowsStore(): string | undefined {
  const tag = document.querySelector<HTMLMetaElement>('meta[name="msApplication-PackageFamilyName" i]')
  return tag?.content ? `ms-windows-store://pdp/?PFN=${encodeURIComponent(tag.content)}` : undefined
}

/** Without a number of days, a banner that was closed comes back with the next visit. */
function stayAway(days = 0): void {
  if (days > 0) localStorage.setItem(CLOSED, String(Date.now() + days * DAY))
}
