// The markers of a map, and the one window that shows their details.

import type { MarkerClusterer, MarkerClustererOptions } from '@googlemaps/markerclusterer'
import { isRecord } from '../../../common/values'
import type { Client } from '../../widget'
import { markup } from '../kit/markup'
import type { Position } from './places'

export type MarkerOptions = Omit<google.maps.MarkerOptions, 'animation'> & {
  animation?: string | null
  /** Markup that appears when the marker is tapped. */
  infowindow?: unknown
}

interface OwnMarker {
  id: string
  marker: google.maps.Marker
}

export class Markers {
  private list: OwnMarker[] = []
  private clusterer: MarkerClusterer | undefined
  private readonly window = new google.maps.InfoWindow()

  constructor(
    private readonly client: Client,
    private readonly map: google.maps.Map,
    private readonly onTap: (id: string) => void,
  ) {
    map.addListener('click', () => this.window.close())
  }

  add(id: string, position: Position, options: MarkerOptions | string | undefined): void {
    const { animation, infowindow, ...others } =
      typeof options === 'string' ? { title: options } : (options ?? {})
    const marker = new google.maps.Marker({
      ...others,
      animation: animationOf(animation),
      position,
      map: this.map,
    })
    marker.addListener('click', () => {
      if (infowindow) this.tell(marker, infowindow)
      this.onTap(id)
    })
    this.list.push({ id, marker })
    this.clusterer?.addMarker(marker)
  }

  /** Removes a marker. Without an id it removes all. */
  remove(id?: string): void {
    for (const own of this.list)
      if (id === undefined || own.id === id) {
        own.marker.setMap(null)
        this.clusterer?.removeMarker(own.marker)
      }
    this.list = this.list.filter((own) => id !== undefined && own.id !== id)
  }

  animate(id: string, animation: string | null | undefined): void {
    this.find(id)?.setAnimation(animationOf(animation))
  }

  setIcon(id: string, icon: google.maps.MarkerOptions['icon']): void {
    this.find(id)?.setIcon(icon)
  }

  positions(): google.maps.LatLng[] {
    return this.list.flatMap(({ marker }) => marker.getPosition() ?? [])
  }

  /** Shows markers that are close together as one, with their number. */
  async cluster(options: Partial<MarkerClustererOptions> = {}): Promise<void> {
    if (this.clusterer) return
    const { MarkerClusterer } = await import('@googlemaps/markerclusterer')
    this.clusterer ??= new MarkerClusterer({
      ...options,
      map: this.map,
      markers: this.list.map(({ marker }) => marker),
    })
  }

  private find(id: string): google.maps.Marker | undefined {
    return this.list.find((own) => own.id === id)?.marker
  }

  private tell(marker: google.maps.Marker, shown: unknown): void {
    const text = isRecord(shown) ? shown.content : shown
    // The text contains names of shops and streets, so it must be made safe. The service would take it as markup.
    this.window.setContent(markup(this.client, 'div', '', text))
    this.window.open({ map: this.map, anchor: marker })
  }
}

function animationOf(name: string | null | undefined): google.maps.Animation | null {
  if (name === 'drop') return google.maps.Animation.DROP
  return name === 'bounce' ? google.maps.Animation.BOUNCE : null
}
