// The Bootstrap set.

import '../kit/shared'
import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import type { Client } from '../../widget'
import { installSet } from '../kit/set'
import { addSheet } from '../../browser/sheet'
import css from './bootstrap.kit.scss?inline'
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

export function installBootstrap(client: Client): void {
  addSheet(css)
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
