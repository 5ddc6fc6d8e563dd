/*
 * Shows containers and small decorations on one page: cards, a grid, badges, chips and spinners.
 * The samples are plain nested option objects handed to samplePage, with cell building the grid's
 * columns. Badges and spinners are generated from lists, so their keys and looks come from the
 * same strings.
 */
import { COLOURS } from '../../common/widgetTable'
import { resMap } from '../../app/resMap'
import {
  badge,
  box,
  card,
  cardSection,
  chip,
  col,
  grid,
  icon,
  image,
  item,
  label,
  list,
  note,
  row,
  screenOf,
  spinner,
  text,
} from '../../runtime'
import { samplePage } from './sample'

/**
 * Leaving out xs makes the spread add nothing, so the column gets no xs key at all rather than one
 * set to undefined. cell('3', '3') gives a column of width 3 labelled 3; cell('…') gives one with
 * no stated width.
 */
const cell = (name: string, xs?: '3' | '4' | '6' | '9') =>
  col({ ...(xs && { xs }), children: { text: text({ text: name, backColor: 'dark', alignment: 'center' }) } })

/**
 * The first grid row's widths, 3 and 9, add up to twelve, while the second row centres a single 4.
 * The exclamation mark after resMap.get only removes undefined from the type, so the key must
 * exist. The spinner names need their const assertion to stay literal types instead of widening to
 * string.
 */
export class Cards extends screenOf('Cards', {
  page: samplePage('Schede e griglia', {
    shop: card({
      children: {
        picture: image({ src: resMap.get('pizzeria')!, style: { height: '110px', objectFit: 'cover' } }),
        head: cardSection({ type: 'header', text: 'In evidenza' }),
        body: cardSection({
          children: {
            title: cardSection({ type: 'title', text: 'Pizzeria da Gino' }),
            text: text({ text: 'Forno a legna, consegna in trenta minuti in tutta la città.' }),
          },
        }),
      },
    }),
    listed: card({
      children: {
        list: list({
          children: {
            cart: item({
              type: 'button',
              detail: 'none',
              children: {
                icon: icon({ icon: 'cart' }),
                label: label({ text: 'Voce nella scheda' }),
                price: note({ text: '9,50 €' }),
              },
            }),
          },
        }),
      },
    }),
    grid: grid({
      noPadding: true,
      children: {
        first: row({ children: { a: cell('3', '3'), b: cell('9', '9') } }),
        second: row({ justifyContent: 'center', children: { a: cell('4', '4') } }),
        third: row({ children: { a: cell('…'), b: cell('…'), c: cell('…') } }),
      },
    }),
    badges: box({
      children: Object.fromEntries(COLOURS.map((color) => [color, badge({ text: color, color })])),
    }),
    chips: box({
      children: {
        plain: chip({ children: { label: label({ text: 'Vegano' }) } }),
        pin: chip({ children: { icon: icon({ icon: 'pin' }), label: label({ text: 'Via Roma 12' }) } }),
      },
    }),
    spinners: box({
      className: 'd-flex justify-content-around',
      children: Object.fromEntries(
        (['ios', 'crescent', 'dots', 'bubbles', 'circles'] as const).map((type) => [type, spinner({ type })]),
      ),
    }),
  }),
}) {}
