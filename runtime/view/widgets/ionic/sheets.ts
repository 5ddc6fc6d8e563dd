// The style sheets and pictures that the page needs for the mobile widgets. The first screen of an app asks for them.

import type { RequirementList } from '../../../../common/screens'

export const widgetSheets: RequirementList = {
  'ionic/$ionPlatform.css': { type: 'cs', name: 'widgets' },
}
