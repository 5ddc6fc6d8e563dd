// The widgets that every app has.

import type { Client } from '../../client'
import './base.css'
import { AltContainer } from './altContainer'
import { Button } from './button'
import { Container } from './container'
import { Dialog } from './dialog'
import { FrameWidget, LinkWidget, MeterWidget, SpanWidget, SvgWidget } from './display'
import { ImageWidget } from './image'
import { Input } from './input'

/**
 * Registers the base widget classes with the given client, each under a fixed string. That string
 * is written out and not taken from the class, and some differ: 'Iframe' stands for FrameWidget
 * and 'SVG' for SvgWidget, so renaming a class leaves its key alone.
 */
export function installBaseWidgets({ widgets }: Client): void {
  widgets.register('AltContainer', AltContainer)
  widgets.register('Button', Button)
  widgets.register('Container', Container)
  widgets.register('Dialog', Dialog)
  widgets.register('Iframe', FrameWidget)
  widgets.register('Image', ImageWidget)
  widgets.register('Input', Input)
  widgets.register('Link', LinkWidget)
  widgets.register('Meter', MeterWidget)
  widgets.register('SVG', SvgWidget)
  widgets.register('Span', SpanWidget)
}
