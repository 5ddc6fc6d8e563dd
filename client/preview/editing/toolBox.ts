// New elements that people drag from the panel onto the screen.

import { dragData } from '../../viewEditor/messages'

const TOOLS: Readonly<Record<string, Readonly<Record<string, unknown>>>> = {
  Text: { class: 'IonText', innerText: 'Text' },
  Button: { class: 'IonButton', label: 'Button' },
  Icon: { class: 'IonIcon', icon: 'star' },
  Box: { class: 'Container' },
  Calendar: { class: 'Calendar', style: { height: '420px' } },
  Chart: { class: 'ChartJs', type: 'bar', style: { height: '260px' } },
  'Service chart': { class: 'GoogleCharts', type: 'ColumnChart', style: { height: '260px' } },
}

export const toolNames = Object.keys(TOOLS)

export function designOfTool(name: string): Readonly<Record<string, unknown>> {
  return Object.hasOwn(TOOLS, name) ? TOOLS[name]! : {}
}

export function isTool(name: string): boolean {
  return Object.hasOwn(TOOLS, name)
}

/** In edit mode the editor wants to know the tool, and in plan mode the widget. */
export const dataOfTool = (name: string): Record<string, string> => ({
  [dragData.tool]: name,
  [dragData.widget]: name,
})
