// The widgets that every app has.

import type { Client } from '../../client'
import './base.css'
import { AltContainer } from './altContainer'
import { Button } from './button'
import { Container } from './container'
import { Dialog } from './dialog'
import { Input } from './input'

export function installBaseWidgets({ widgets }: Client): void {
  widgets.register('AltContainer', AltContainer)
  widgets.register('Button', Button)
  widgets.register('Container', Container)
  widgets.register('Dialog', Dialog)
  widgets.register('Input', Input)
}
