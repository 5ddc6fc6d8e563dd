/*
 * Builds the set for calls, whose key `webRTC` is exported as `call`.
 */
import { callWidgets } from '../../../common/widgets/calls'
import { widgetSet } from './widgetSet'

export const { webRTC: call } = widgetSet(callWidgets)
