/*
 * Shows text widgets in different types, alignments and colours, with a span, a meter and a frame
 * among them, on the page that `samplePage` builds.
 */
import { COLOURS } from '../../common/widgetTable'
import { frame, meter, screenOf, span, text } from '../../runtime'
import { samplePage } from './sample'

/**
 * The prefixes keep the two spreads apart: a colour `x` gives the keys `textx` and `backx`. With
 * bare names the second spread would overwrite the first.
 */
export class Texts extends screenOf('Texts', {
  page: samplePage('Testi', {
    first: text({ type: 'h1', text: 'Titolo 1' }),
    third: text({ type: 'h3', text: 'Titolo 3', textColor: 'primary' }),
    paragraph: text({ text: 'Un paragrafo con un testo di una certa lunghezza, in colore normale.' }),
    centred: text({ text: 'al centro', alignment: 'center' }),
    line: span({ text: 'Nella riga, con un indicatore: ' }),
    gauge: meter({ value: 70, max: 100, low: 30 }),
    frame: frame({
      innerHTML: '<p>Una pagina nella pagina</p>',
      style: { width: '100%', height: '60px', border: 0, background: '#fff' },
    }),
    ...Object.fromEntries(COLOURS.map((name) => [`text${name}`, text({ text: name, textColor: name })])),
    ...Object.fromEntries(COLOURS.map((name) => [`back${name}`, text({ text: name, backColor: name })])),
  }),
}) {}
