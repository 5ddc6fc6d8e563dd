// Widgets that show one thing each.

import type { Reports } from '../../../common/widgetTable'
import type { PageEvent } from '../events'
import { RemElem, shownBy } from '../remElem'

export class Image extends RemElem {
  static override readonly reports: Reports<keyof Image> = {
    ...RemElem.reports,
    width: 'state',
    height: 'state',
    naturalWidth: 'state',
    naturalHeight: 'state',
  }

  static override showingOf = shownBy('src')

  src?: string | null
  /** What the picture shows, for those who can't see it. Without it the picture is there for the looks only. */
  alt?: string
  width?: number | string
  height?: number | string
  /** Of the file, in pixels. Known once the picture has loaded, for a screen that listens to it. */
  readonly naturalWidth?: number
  readonly naturalHeight?: number

  onLoad?(event: PageEvent, element: this): unknown
}

export class Link extends RemElem {
  href?: string | null
  target?: string
}

export class Span extends RemElem {}

export class Meter extends RemElem {
  static override showingOf = shownBy('value')

  value?: number
  min?: number
  max?: number
  low?: number
  high?: number
  optimum?: number
}

export class SVG extends RemElem {
  /** Id of a symbol among the sprites that the page has. */
  src?: string | null
}

export class Iframe extends RemElem {
  static override showingOf = shownBy('src')

  src?: string | null
}
