// The Bootstrap set.

import '../kit/shared'
import font from 'bootstrap3/dist/fonts/glyphicons-halflings-regular.woff2'
import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import type { Client } from '../../widget'
import { addIconFont } from '../kit/iconFont'
import { installSet } from '../kit/set'
import { addSheet } from '../../browser/sheet'
import css from './bootstrap.kit.scss?inline'
import mobilePage from './mobilePage.scss?inline'
import { BSAlert, BSPanel, BSProgress, BSText } from './boxes'
import { BSButton } from './button'
import { BSCarousel } from './carousel'
import { BSForm, BSInput } from './fields'
import { BSIcon } from './icons'
import { BSCell, BSGroup, BSMediaObject } from './layout'
import { BSDDMenu, BSDDMenuItem } from './menu'
import { BSModal } from './modal'
import { BSNavBar, BSNavLink, BSNavSection } from './navigation'
import { installPopups, setPopover, setTooltip } from './popups'

/**
 * Brings in all that the set needs on the page: its two style sheets, its icon font, its widget
 * classes and its popups. It is given the client whose widgets these become.
 */
export function installBootstrap(client: Client): void {
  addSheet(css)
  addSheet(mobilePage)
  // The address is resolved against this module and not against the page, so it holds wherever the
  // page itself lies.
  addIconFont('Glyphicons Halflings', new URL(font, import.meta.url).href)
  // The classes are handed over under their own names, beside the rows of bootstrapWidgets. A new
  // widget class has to be added to this list as well as imported.
  installSet(
    client,
    { name: 'bootstrap', common: { popover: setPopover, tooltip: setTooltip } },
    bootstrapWidgets,
    {
      BSAlert,
      BSButton,
      BSCarousel,
      BSCell,
      BSDDMenu,
      BSDDMenuItem,
      BSForm,
      BSGroup,
      BSIcon,
      BSInput,
      BSMediaObject,
      BSModal,
      BSNavBar,
      BSNavLink,
      BSNavSection,
      BSPanel,
      BSProgress,
      BSText,
    },
  )
  installPopups(client)
}
