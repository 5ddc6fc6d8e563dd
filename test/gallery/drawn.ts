/*
 * Shows widgets that draw themselves or take input by gesture, on three pages: gauges and progress
 * bars, a signature pad with a diagram and a code, and pickers with sliders. The classes hold only
 * options and share no state; named and GREEN are the pieces they reuse.
 */
import { box, screenOf } from '../../runtime'
import type { Design } from '../../runtime'
import { gauge, progressBar, qrCode, signaturePad } from '../../runtime/view/sets/drawn'
import { diagram } from '../../runtime/view/sets/diagram'
import { clockPicker, colorPicker, slider, switchButton } from '../../runtime/view/sets/inputs'
import { samplePage } from './sample'

/**
 * Used by the progress bars only. The colour picker below repeats the same hex text, so changing
 * this leaves it alone.
 */
const GREEN = '#2c7a46'

/**
 * Wraps caption and field in one HTML label, which ties the caption to the first labelable control
 * inside it.
 */
const named = (text: string, field: Design) =>
  box({
    tag: 'label',
    style: { display: 'flex', alignItems: 'center', gap: '12px', minHeight: '48px' },
    children: { text: box({ tag: 'span', text }), field },
  })

/**
 * Values must be read against each widget's own scale. The dial's 64 falls in the 50 to 80 band.
 * The linear gauge runs from -30 to 10, so -12 sits 18 of 40 units up, or 45%. The circle sets
 * maxValue to 10 and shows 7, while the other two bars give fractions, 0.4 and 0.6.
 */
export class Gauges extends screenOf('Gauges', {
  page: samplePage('Strumenti', {
    dial: gauge({
      value: 64,
      units: 'ordini',
      highlights: '0 50 #cfe8d5, 50 80 #f3e2b3, 80 100 #f0c4bd',
      style: { height: '240px' },
    }),
    line: gauge({
      type: 'linear',
      value: -12,
      minValue: -30,
      maxValue: 10,
      units: '°C',
      style: { height: '260px' },
    }),
    bar: progressBar({
      value: 0.4,
      color: GREEN,
      trailColor: '#d8d8d8',
      strokeWidth: 3,
      textValue: '@ %',
      style: { height: '12px', marginBottom: '32px' },
    }),
    circle: progressBar({
      type: 'Circle',
      value: 7,
      maxValue: 10,
      strokeWidth: 8,
      trailColor: '#d8d8d8',
      fromColor: '#b3261e',
      toColor: GREEN,
      textValue: '@ di 10',
      textColor: 'inherit',
      style: { height: '140px', width: '140px' },
    }),
    half: progressBar({
      type: 'SemiCircle',
      value: 0.6,
      strokeWidth: 6,
      color: GREEN,
      style: { height: '70px', width: '140px' },
    }),
  }),
}) {}

export class Signatures extends screenOf('Signatures', {
  page: samplePage('Firma e codici', {
    pad: signaturePad({ penColor: '#123a6b' }),
    way: diagram({ value: 'graph LR\n Ordine --> Cucina --> Consegna' }),
    code: qrCode({ text: 'https://example.com/ordini/1042', width: 180, height: 180 }),
  }),
}) {}

/**
 * A single number in start goes with one handle, a pair with two: 8 and 20 on a range of 0 to 24.
 */
export class Pickers extends screenOf('Pickers', {
  page: samplePage('Colori, orari e cursori', {
    colour: colorPicker({ value: '#2c7a46', type: 'full', saveString: 'Salva', cancelString: 'Annulla' }),
    time: named('Orario', clockPicker({ value: '19:30' })),
    open: named('Aperto', switchButton({ checked: true })),
    large: named('Consegna', switchButton({ options: { size: 'large', color: '#123a6b' } })),
    one: slider({ options: { start: 30, range: { min: 0, max: 100 }, connect: 'lower' } }),
    two: slider({ options: { start: [8, 20], range: { min: 0, max: 24 }, connect: true, step: 1 } }),
  }),
}) {}
