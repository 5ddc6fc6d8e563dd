// The widgets that designs can name, each with the properties, events and methods it has on the application side.

import { mobileWidgets, rareWidgets } from '../../../common/widgetTable'
import { widgetOfSet } from '../description'
import type { ElementDescription } from '../description'
import type { RemElem } from '../remElem'
import type { Application } from '../session'
import { AltContainer } from './altContainer'
import { Button } from './button'
import { Container } from './container'
import { Iframe, Image, Link, Meter, Span, SVG } from './display'
import { fromRows } from './fromRows'
import { Gmap } from './gmap'
import { Input } from './input'
import * as mobileClasses from './ionic'
import { StripeButton, StripeHandler, StripeInput } from './stripe'
import { Swiper } from './swiper'

export { AltContainer, Button, Container, Input }

export const widgetClasses = {
  AltContainer,
  Button,
  Container,
  Gmap,
  Iframe,
  Image,
  Input,
  Link,
  Meter,
  Span,
  SVG,
  StripeButton,
  StripeHandler,
  StripeInput,
  Swiper,
  ...fromRows(mobileWidgets),
  ...fromRows(rareWidgets),
  ...mobileClasses,
}

export type WidgetClasses = typeof widgetClasses

const known = new Map<string, typeof RemElem>(Object.entries(widgetClasses))

/** Designs of a further set bring the class with them. Later ones may only name it. */
export function widgetClass(
  application: Application,
  { class: name = '', [widgetOfSet]: brought }: ElementDescription,
): typeof RemElem {
  if (brought) (application.widgets ??= new Map()).set(name, brought)
  const found = known.get(name) ?? application.widgets?.get(name)
  if (!found) throw new Error(`No table of widgets has "${name}"`)
  return found
}
