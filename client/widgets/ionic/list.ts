// A list of items. If it is a radio group, only one of its radio buttons can be chosen, and the list has the value of
// that one.

import { plainText } from '../../../common/texts'
import { nextTurn } from '../../../common/turns'
import { mobileWidgets } from '../../../common/widgetTable'
import { declareCommands, declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { Container, containerCommands } from '../base/container'
import { create } from '../kit/create'
import { Refresher } from '../kit/refresher'
import { rowProperties } from '../kit/tableWidgets'
import { IonRadio } from './switches'

const tagOf = (isGroup: unknown): string => (isGroup === true ? 'ion-item-group' : 'ion-list')

const properties = declareProperties<IonList>({
  ...rowProperties(mobileWidgets.IonList),
  itemGroup: (list, isGroup: unknown) => list.changeTag(tagOf(isGroup)),
  value: (list, value: unknown) => list.choose(value, true),
  refresher: (list, isWanted: unknown, props) => {
    if (isWanted === true) list.addRefresher(props)
  },
  pullText: () => undefined,
  refreshText: () => undefined,
})

const listCommands = declareCommands<IonList>(['refreshCompleted'], containerCommands)

export class IonList extends Container {
  /** The value of the chosen radio button. */
  value: unknown
  private refresher: Refresher | undefined

  override get commands(): ReadonlySet<string> {
    return listCommands
  }

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode({ itemGroup }: ElementDescription): HTMLElement {
    return create(tagOf(itemGroup))
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onChange']
  }

  /** `isEcho`: the app has set the value itself. */
  choose(value: unknown, isEcho = false): void {
    const isNew = value !== this.value
    this.value = value
    // The radio buttons may not exist yet.
    if (isNew) nextTurn(() => this.showChoice(isEcho))
  }

  override enter(name: string, value: unknown): void {
    if (name === 'value' && this.takesInput) this.choose(value)
  }

  /** Lets the user pull the list down to load it again. The list must be the content of a page. */
  addRefresher({ pullText, refreshText }: PropertySet): void {
    // The list isn't in its page before the next turn.
    nextTurn(() => {
      const scrollArea = this.domObj.closest<HTMLElement>('scroll-content')
      if (!scrollArea?.parentElement) return
      this.refresher ??= new Refresher(this.client, {
        content: scrollArea.parentElement,
        scrollArea,
        pullText: plainText(pullText ?? 'Pull to refresh...'),
        refreshText: plainText(refreshText ?? 'Refreshing...'),
        onRefresh: () => this.sendEvent('onRefresh', {}),
      })
    })
  }

  refreshCompleted(): void {
    this.refresher?.complete()
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.refresher?.close()
    super.close(firstLevel, triggerAnimation)
  }

  private showChoice(isEcho: boolean): void {
    for (const radio of this.getElements(IonRadio)) radio.follow(this.value)
    this.client.mainFrame.sendEvents([
      this.changeEvent('errorText', '', isEcho),
      this.changeEvent('value', this.value, isEcho),
      ...this.eventIfAsked('onChange'),
    ])
  }
}
