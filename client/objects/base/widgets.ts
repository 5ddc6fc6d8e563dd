// The widgets that every app has. Each other set of widgets brings a registering function like this one.

import type { WidgetRegistry } from '../../widgetRegistry'
import './base.css'
import { Button } from './button'
import { Container } from './container'
import { Dialog } from './dialog'
import { Input } from './input'
import { registerRows } from './simpleWidget'
import { mobileWidgets } from '../../../common/widgetTable'

export function registerBaseWidgets(registry: WidgetRegistry): void {
  registry.register('Button', Button)
  registry.register('Container', Container)
  registry.register('Dialog', Dialog)
  registry.register('Input', Input)
  registerRows(registry, mobileWidgets)
}
