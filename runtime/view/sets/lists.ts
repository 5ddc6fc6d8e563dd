import { listWidgets } from '../../../common/widgets/lists'
import { widgetSet } from './widgetSet'

export const { indexScrollbar, listSorter, scrollContainer } = widgetSet(listWidgets)
