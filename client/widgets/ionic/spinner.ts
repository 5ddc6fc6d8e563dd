// A busy indicator that a screen places itself.

import { mobileWidgets } from '../../../common/widgetTable'
import { plainText } from '../../../common/texts'
import { declareProperties } from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { setWords } from '../kit/classWords'
import { platformOf } from '../kit/platform'
import { drawSpinner } from '../kit/spinner'
import { rowProperties } from '../kit/tableWidgets'

/**
 * Each setter stores its value in a field. Those that change the drawing go through draw, while
 * color waits for updateElement to turn it into a class word.
 */
const properties = declareProperties<IonSpinner>({
  ...rowProperties(mobileWidgets.IonSpinner),
  // Null, undefined and an empty text all fall back to 'ios', so kind is never empty.
  type: (spinner, kind: unknown) => spinner.draw({ kind: plainText(kind ?? '') || 'ios' }),
  duration: (spinner, duration: unknown) => spinner.draw({ duration: Number(duration) }),
  color: (spinner, color: unknown) => (spinner.color = plainText(color ?? '')),
})

export class IonSpinner extends Container {
  color = ''
  private kind = 'ios'
  private duration = 0

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    // The first drawing goes straight into the new node, with no duration. It reads kind, so it
    // must not run before the field initialisers have.
    const node = document.createElement('ion-spinner')
    drawSpinner(node, this.kind)
    return node
  }

  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    const start = `spinner-${platformOf(this.client)}-`
    // With kind 'ios', platform 'md' and color 'primary' the words are "spinner-ios spinner-md-ios
    // spinner-md-primary". Without a color the last one is left out.
    setWords(this, 'widget', `spinner-${this.kind} ${start}${this.kind} ${this.color && start + this.color}`)
  }

  draw(change: { kind?: string; duration?: number }): void {
    // Merges just the given keys, so a new duration keeps the kind and a new kind keeps the
    // duration.
    Object.assign(this, change)
    drawSpinner(this.domObj, this.kind, this.duration)
  }
}
