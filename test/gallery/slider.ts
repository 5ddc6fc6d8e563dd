/*
 * Shows the same four pictures in two sliders: one picture at a time with bullets, and two at a
 * time in a circle.
 */
import { resMap } from '../../app/resMap'
import { box, image, screenOf, slider, text } from '../../runtime'
import { samplePage } from './sample'

/**
 * Gives an object with a box under each name, `pizzeria`, `sushi` and so on. It is built once, and
 * both sliders take it as their children. A name that `resMap` lacks would leave `src` undefined.
 */
const slides = Object.fromEntries(
  ['pizzeria', 'sushi', 'gelateria', 'wine'].map((name) => [
    name,
    box({
      children: {
        picture: image({
          src: resMap.get(name)!,
          alt: name,
          style: { width: '100%', height: '100%', objectFit: 'cover' },
        }),
      },
    }),
  ]),
)

export class Slider extends screenOf('Slider', {
  page: samplePage('Immagini', {
    one: box({
      style: { height: '200px' },
      children: { slides: slider({ pagination: 'bullets', children: slides, style: { height: '100%' } }) },
    }),
    title: text({ text: 'Più di una, in cerchio' }),
    more: slider({
      loop: true,
      navigation: true,
      slidesPerView: 2,
      spaceBetween: 10,
      children: slides,
      style: { height: '120px' },
    }),
  }),
}) {}
