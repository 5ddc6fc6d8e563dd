/*
 * Puts three kinds of header bar, a footer bar and a long text on one screen, to show how bars
 * look around content. The whole screen is one constant tree given to "screenOf". The class adds
 * nothing to it, so the buttons have no handlers here.
 */
import {
  box,
  button,
  buttons,
  content,
  footer,
  header,
  navBar,
  page,
  screenOf,
  text,
  title,
  toolbar,
} from '../../runtime'

/**
 * The children of a box are an object, so the thirty lines are made as pairs of key and widget: 0
 * gives "line0" with "Riga 1", 29 gives "line29" with "Riga 30".
 */
export class Bars extends screenOf('Bars', {
  page: page({
    children: {
      header: header({
        children: {
          back: navBar({
            backButton: true,
            backButtonText: '<',
            children: {
              title: title({ text: 'Carrello' }),
              actions: buttons({ children: { save: button({ label: 'Salva', color: 'primary' }) } }),
            },
          }),
          menu: navBar({
            menuButton: true,
            color: 'primary',
            children: {
              title: title({ text: 'In giallo' }),
              actions: buttons({ children: { add: button({ icon: 'add', title: 'Aggiungi' }) } }),
            },
          }),
          cross: navBar({
            backButton: true,
            backButtonText: 'x Chiudi',
            children: { title: title({ text: 'Password' }) },
          }),
        },
      }),
      footer: footer({
        children: {
          total: toolbar({
            children: {
              title: title({ text: 'In basso' }),
              actions: buttons({ children: { next: button({ label: 'Avanti' }) } }),
            },
          }),
        },
      }),
      content: content({
        padding: 'padding',
        children: {
          long: box({
            children: Object.fromEntries(
              Array.from({ length: 30 }, (_, at) => [`line${at}`, text({ text: `Riga ${at + 1}` })]),
            ),
          }),
        },
      }),
    },
  }),
}) {}
