// Pictures in a list: round ones of people and shops, square ones of things.

import { plainText } from '../../../common/texts'
import { mobileWidgets } from '../../../common/widgetTable'
import { abs, declareProperties } from '../../widget'
import type { PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { create } from '../kit/create'
import { rowProperties } from '../kit/tableWidgets'

const properties = declareProperties<Picture>({
  ...rowProperties(mobileWidgets.IonAvatar),
  // These two stand after the spread, so they win over entries of the same name in the table. A
  // missing address or title becomes an empty string first.
  src: (picture, address: unknown) => picture.show(plainText(address ?? '')),
  title: (picture, title: unknown) => (picture.image.alt = plainText(title ?? '')),
})

abstract class Picture extends Container {
  readonly image = create('img')
  /**
   * A subclass sets this only after the constructor of `Picture` has run, so `createNode` must not
   * be called from a constructor.
   */
  protected abstract readonly tag: string

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    // Without a title the picture counts as decoration, and screen readers pass over it.
    this.image.alt = ''
    // A long list needn't wait for pictures that nobody sees yet.
    this.image.loading = 'lazy'
    this.image.decoding = 'async'
    return create(this.tag, '', this.image)
  }

  show(address: string): void {
    // When the address becomes empty, the previous picture must not stay in the row.
    if (address) this.image.src = abs(this.client, address)
    else this.image.removeAttribute('src')
  }
}

export class IonAvatar extends Picture {
  protected override readonly tag = mobileWidgets.IonAvatar.tag
}

export class IonThumbnail extends Picture {
  protected override readonly tag = mobileWidgets.IonThumbnail.tag
}
