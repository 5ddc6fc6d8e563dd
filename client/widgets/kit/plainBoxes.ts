// The look of questions and messages in pages without mobile widgets.

import { addSheet } from '../../browser/sheet'
import css from './plainBoxes.scss?inline'

addSheet(css)
