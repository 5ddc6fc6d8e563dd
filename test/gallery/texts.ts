import { COLOURS } from '../../common/widgetTable'
import { screenOf, text } from '../../runtime'
import { samplePage } from './sample'

export class Texts extends screenOf('Texts', {
  page: samplePage('Testi', {
    first: text({ type: 'h1', text: 'Titolo 1' }),
    third: text({ type: 'h3', text: 'Titolo 3', textColor: 'primary' }),
    paragraph: text({ text: 'Un paragrafo con un testo di una certa lunghezza, in colore normale.' }),
    centred: text({ text: 'al centro', alignment: 'center' }),
    ...Object.fromEntries(COLOURS.map((name) => [`text${name}`, text({ text: name, textColor: name })])),
    ...Object.fromEntries(COLOURS.map((name) => [`back${name}`, text({ text: name, backColor: name })])),
  }),
}) {}
