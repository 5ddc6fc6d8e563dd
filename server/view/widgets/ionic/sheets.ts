// What the page needs to show the mobile widgets. The first screen of an app asks for it, and the others have it.

import type { RequirementList } from '../../../../common/screens'

export const widgetSheets: RequirementList = {
  'ionic/$ionPlatform.css': { type: 'cs', name: 'widgets' },
  'ionic/icons.css': { type: 'cs', name: 'icons' },
}
