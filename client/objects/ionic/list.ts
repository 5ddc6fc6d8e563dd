// A list of items. Its radio buttons can exclude each other, and the list has the value of the chosen one.

import { nextTurn } from '../../../common/turns'
import { mobileWidgets } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { create } from '../kit/create'
import { rowProperties } from '../kit/tableWidgets'

const tagOf = (isGroup: unknown): string => (isGroup === true ? 'ion-item-group' : 'ion-list')

const properties = declareProperties<IonList>({
  ...rowProperties(mobileWidgets.IonList),
  itemGroup: (list, isGroup: unknown) => list.changeTag(tagOf(isGroup)),
  value: (list, value: unknown) => list.choose(value),
})

export class IonList extends Container {
  /** Of the chosen radio button. */
  value: unknown
  private reportsChange = false

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode({ itemGroup }: ElementDescription): HTMLElement {
    return create(tagOf(itemGroup))
  }

  override attachEvents(events: string[] = []): void {
    this.reportsChange = events.includes('onChange')
    super.attachEvents(events.filter((name) => name !== 'onChange'))
  }

  choose(value: unknown): void {
    const isNew = value !== this.value
    this.value = value
    // Its radio buttons may still be on their way.
    if (isNew) nextTurn(() => this.showChoice())
  }

  private showChoice(): void {
    for (const radio of this.getElements()) {
      if (!radio.domObj.matches('ion-radio') || !('updateElement' in radio)) continue
      radio.updateElement({ checked: valueOf(radio.domObj) === this.value })
    }
    const change = this.reportsChange ? [{ obj: this.id, id: 'onChange' }] : []
    const events = [this.changeEvent('errorText', ''), this.changeEvent('value', this.value), ...change]
    this.client.mainFrame.sendEvents(events)
  }
}

function valueOf(node: HTMLElement): unknown {
  return 'value' in node ? node.value : undefined
}
