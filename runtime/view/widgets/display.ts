// Widgets that show one thing each.

import type { Reports } from '../../../common/widgetTable'
import type { PageEvent } from '../../../common/events'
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
  /** Describes the picture to people who can't see it. A picture without it is mere decoration. */
  alt?: string
  width?: number | string
  height?: number | string
  /** The size of the file in pixels. It is known once the picture has loaded, if the screen listens to that. */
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
  /** The id of a symbol in the picture sheets of the page. */
  src?: string | null
}

export class Iframe extends RemElem {
  static override showingOf = shownBy('src')

  src?: string | null
}
