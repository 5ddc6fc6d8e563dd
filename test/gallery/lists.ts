/*
 * Shows the forms a list item can take, one per row, inside a list that can also be pulled to
 * refresh. Rows differ in type, detail, colour, state and in what stands beside the label: icons,
 * pictures, notes, badges or buttons. twoLines builds the labels with a heading and a second line,
 * and the pictures come from resMap by key. No handlers are attached here.
 */
import { resMap } from '../../app/resMap'
import {
  avatar,
  badge,
  button,
  content,
  header,
  icon,
  item,
  label,
  list,
  note,
  page,
  screenOf,
  skeleton,
  text,
  thumbnail,
  title,
  toolbar,
} from '../../runtime'

/**
 * Builds a label from an h2 heading and a plain text under it, passed in that order.
 */
const twoLines = (first: string, second: string) =>
  label({ children: { first: text({ type: 'h2', text: first }), second: text({ text: second }) } })

/**
 * The detail option decides about the arrow apart from the type: noArrow is a button with detail
 * 'none', while the avatar row asks for 'push' without being a button. The long row sets wrapText
 * because its second line is meant to run over two lines of a phone screen. The coming row stands
 * for content still loading, with two skeletons of 55% and 80% width under the same first and
 * second keys that twoLines uses. The keys 'sushi' and 'pizzeria' must exist in resMap, since the
 * exclamation mark checks nothing at run time. The trash button has no label, so its title carries
 * the name.
 */
export class Lists extends screenOf('Lists', {
  page: page({
    children: {
      header: header({ children: { bar: toolbar({ children: { title: title({ text: 'Liste' }) } }) } }),
      content: content({
        children: {
          list: list({
            refresher: true,
            pullText: 'Tira per aggiornare',
            refreshText: 'Aggiornamento…',
            children: {
              head: item({ type: 'header', children: { label: label({ text: 'Intestazione' }) } }),
              arrow: item({
                type: 'button',
                children: {
                  icon: icon({ icon: 'home' }),
                  label: label({ text: 'Voce con icona e freccia' }),
                },
              }),
              noArrow: item({
                type: 'button',
                detail: 'none',
                children: {
                  icon: icon({ icon: 'vyk-camion' }),
                  label: label({ text: 'Pulsante senza freccia' }),
                  note: note({ text: '3 km' }),
                },
              }),
              avatar: item({
                detail: 'push',
                children: {
                  picture: avatar({ src: resMap.get('sushi')! }),
                  label: twoLines('Sushi Zen', 'Via Roma 12, aperto fino alle 23'),
                },
              }),
              thumbnail: item({
                type: 'button',
                detail: 'none',
                children: {
                  picture: thumbnail({ src: resMap.get('pizzeria')! }),
                  label: twoLines('Pizzeria da Gino', 'Consegna gratuita'),
                  badge: badge({ text: '4', color: 'danger' }),
                },
              }),
              long: item({
                detail: 'none',
                wrapText: true,
                children: {
                  label: twoLines(
                    'Testo lungo che va a capo',
                    'Questa riga ha un testo abbastanza lungo da occupare due righe intere dello schermo del telefono.',
                  ),
                  more: button({ label: 'Vedi', outline: true, size: 'small' }),
                },
              }),
              off: item({
                type: 'button',
                disabled: true,
                children: { icon: icon({ icon: 'alarm' }), label: label({ text: 'Spenta' }) },
              }),
              coloured: item({
                color: 'primary',
                children: { label: label({ text: 'Colore primario' }), icon: icon({ icon: 'star' }) },
              }),
              coming: item({
                children: {
                  label: label({
                    children: {
                      first: skeleton({ style: { width: '55%' } }),
                      second: skeleton({ style: { width: '80%' } }),
                    },
                  }),
                },
              }),
              divider: item({ type: 'divider', children: { label: label({ text: 'Divisore' }) } }),
              note: item({
                children: { label: label({ text: 'Nota a destra' }), note: note({ text: 'oggi' }) },
              }),
              button: item({
                children: {
                  label: label({ text: 'Pulsante icona' }),
                  remove: button({ icon: 'trash', clear: true, color: 'danger', title: 'Elimina' }),
                },
              }),
            },
          }),
        },
      }),
    },
  }),
}) {}
