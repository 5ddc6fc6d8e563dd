// The title of a bar.

import { mobileWidgets } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { platformOf } from '../kit/platform'
import { rowProperties } from '../kit/tableWidgets'

const properties = declareProperties(rowProperties(mobileWidgets.IonTitle))

/** In pixels. What an iPhone's bar has at each side is seldom wider than this. */
const USUAL_ROOM = 56

export class IonTitle extends Container {
  private readonly text = document.createElement('div')

  override get properties(): PropertyTable {
    return properties
  }

  override get textNode(): HTMLElement {
    return this.text
  }

  protected override createNode(): HTMLElement {
    const node = document.createElement('ion-title')
    this.text.className = 'toolbar-title'
    node.append(this.text)
    return node
  }

  override build(description: ElementDescription): void {
    super.build(description)
    const content = this.domObj.closest<HTMLElement>('.toolbar-content')
    if (content && platformOf(this.client) === 'ios')
      new ResizeObserver(() => leaveRoomBeside(content)).observe(content)
  }
}

/** On iPhones the title lies over the whole bar, in its middle. Wide buttons push it aside. */
function leaveRoomBeside(content: HTMLElement): void {
  const before = content.offsetLeft
  const after = content.parentElement!.clientWidth - before - content.offsetWidth
  const isUsual = Math.max(before, after) <= USUAL_ROOM
  content.style.setProperty('--before', isUsual ? null : `${before}px`)
  content.style.setProperty('--after', isUsual ? null : `${after}px`)
}
