// The widgets that designs can name, each with the properties, events and methods it has on the application side.

import { RemElem } from '../remElem'
import { AltContainer } from './altContainer'
import { Button } from './button'
import { Container } from './container'
import { Iframe, Image, Link, Meter, Span, SVG } from './display'
import { Gmap } from './gmap'
import { Input } from './input'
import { mobileClasses } from './ionic'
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
  ...mobileClasses,
}

export type WidgetClasses = typeof widgetClasses

/** The class of a widget. One that isn't in the table has only the properties of all widgets. */
export function widgetClass(name: string | undefined): typeof RemElem {
  return name !== undefined && Object.hasOwn(widgetClasses, name)
    ? widgetClasses[name as keyof WidgetClasses]
    : RemElem
}
