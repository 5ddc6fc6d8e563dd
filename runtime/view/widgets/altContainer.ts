import type { PageChange } from '../../../common/events'
import type { Reports } from '../../../common/widgetTable'
import { Container } from './container'

/** Shows one of its children at a time. */
export class AltContainer extends Container {
  static override readonly reports: Reports<keyof AltContainer> = {
    ...Container.reports,
    selectedPage: 'state',
  }

  selectedPage?: number

  onChangePage?(change: PageChange, element: this): unknown
}
