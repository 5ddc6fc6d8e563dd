// Plays a film, and tells what the user does with it. Of what the application side does, it only hears when the film
// begins and stops.

import { mediaWidgets } from '../../../common/widgets/media'
import { abs, declareProperties, Element } from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { rowProperties } from '../kit/tableWidgets'

type Watched = 'playing' | 'seekTime' | 'volume' | 'muted'

const properties = declareProperties<Video>({
  ...rowProperties(mediaWidgets.Video),
  playing: (video, isPlaying: unknown) => video.play(isPlaying === true),
  seekTime: (video, time: unknown) => video.seek(Number(time ?? 0)),
  currentTime: (video, time: unknown) => video.seek(Number(time ?? 0)),
})

export class Video extends Element {
  private readonly film = document.createElement('video')
  /** What the application side knows. */
  private readonly known: Partial<Record<Watched, unknown>> = { playing: false, volume: 1, muted: false }

  override get properties(): PropertyTable {
    return properties
  }

  protected override get ownEvents(): readonly string[] {
    return ['onPlayingChange', 'onSeek', 'onVolumeChange']
  }

  protected override createNode(): HTMLElement {
    const { film } = this
    // Phones would else show it on the whole screen.
    for (const name of ['playsinline', 'webkit-playsinline']) film.setAttribute(name, '')
    film.addEventListener('play', () => this.tell('onPlayingChange', { playing: true }))
    film.addEventListener('pause', () => this.tell('onPlayingChange', { playing: false }))
    // While it plays, it has gone on when it arrives there.
    let seekTime = 0
    film.addEventListener('seeking', () => (seekTime = film.currentTime))
    film.addEventListener('seeked', () => {
      // One that plays again and again begins anew by itself.
      if (!film.loop || seekTime > 0) this.tell('onSeek', { seekTime })
      // It goes on from there, so that a later step to the same place is another one.
      this.known.seekTime = undefined
    })
    film.addEventListener('volumechange', () =>
      this.tell('onVolumeChange', { volume: film.volume, muted: film.muted }),
    )
    return film
  }

  override updateElement(props: PropertySet): void {
    this.purgeMyProp(props)
    for (const name of ['volume', 'muted'] as const)
      if (props[name] !== undefined) this.known[name] = props[name]
    const { src, ...others } = props
    const source = typeof src === 'string' ? abs(this.client, src) : src
    // It comes first, since the place is one in the new film.
    super.updateElement(src === undefined ? others : { src: source, ...others })
    if (src !== undefined) this.followSource()
  }

  play(isPlaying: boolean): void {
    this.known.playing = isPlaying
    // It begins anew.
    if (isPlaying && this.film.ended) this.known.seekTime = 0
    if (!isPlaying) this.film.pause()
    // A browser may refuse to begin by itself.
    else
      this.film.play().catch(({ name }: Error) => {
        // Another film has taken its place.
        if (name !== 'AbortError') this.tell('onPlayingChange', { playing: false })
      })
  }

  /** Browsers stop when another film comes, and go on when there is none any more. */
  private followSource(): void {
    const { film, known } = this
    if (!film.getAttribute('src')) film.load()
    else if (known.playing === true && film.paused) this.play(true)
  }

  seek(time: number): void {
    this.known.seekTime = time
    this.film.currentTime = time
  }

  private tell(event: string, values: Partial<Record<Watched, unknown>>): void {
    const news = Object.entries(values).filter(([name, value]) => !isSame(this.known[name as Watched], value))
    if (news.length === 0 && event !== 'onPlayingChange') return
    Object.assign(this.known, values)
    this.client.mainFrame.sendEvents([
      ...news.map(([name, value]) => this.changeEvent(name, value)),
      ...this.eventIfAsked(event, values),
    ])
  }
}

/** Browsers cut off what is less than a microsecond. */
function isSame(known: unknown, value: unknown): boolean {
  if (typeof known !== 'number' || typeof value !== 'number') return known === value
  return Math.abs(known - value) < 0.001
}
