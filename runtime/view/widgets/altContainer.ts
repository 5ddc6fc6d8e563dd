import type { Reports } from '../../../common/widgetTable'
import { Container } from './container'

/** The indexes of the two pages. The first selection has no old one. */
export interface PageChange {
  oldPage?: number
  newPage: number
}

/** Shows one of its children at a time. */
export class AltContainer extends Container {
  static override readonly reports: Reports<keyof AltContainer> = {
    ...Container.reports,
    selectedPage: 'state',
  }

  selectedPage?: number

  onChangePage?(change: PageChange, element: this): unknown
}
