/*
 * Makes one screen for each popup described in a table. Every screen opens its popup by itself
 * after loading, and again when its first button is clicked. Both ways go through the same private
 * method, which adds a reference element for menus only.
 */
import type { PopupOptions } from '../../common/popups'
import { button, screenOf } from '../../runtime'
import { samplePage } from './sample'

/**
 * Used for radio buttons and for checkboxes, with the place in the list as id. The radio list
 * checks place 1, 'Integrale (+1,00 €)'; the checkboxes check the places below 2, so 'Normale' as
 * well.
 */
const CHOICES = ['Normale', 'Integrale (+1,00 €)', 'Senza glutine (+2,50 €)', 'Kamut (+1,50 €)', 'Napoletana']

/** Each popup opens at once, over its own page. */
const POPUPS = {
  Alert: {
    type: 'alert',
    title: 'Attenzione',
    message: 'Completa il tuo ordine da "Pizzeria da Gino" oppure <b>svuota</b> il carrello.',
    inputs: [
      { id: 'name', placeholder: 'Il tuo nome' },
      { id: 'city', label: 'Città', value: 'Pavia' },
    ],
    buttons: ['Annulla', { text: 'Svuota', destructive: true }, 'Ok'],
  },
  OneOfSeveral: {
    type: 'alert',
    title: 'Impasto',
    subtitle: 'Scegli un’opzione',
    canFilter: true,
    filterText: 'Cerca',
    inputs: CHOICES.map((label, at) => ({ type: 'radio', id: String(at), label, checked: at === 1 })),
    buttons: ['Annulla', 'Conferma'],
  },
  Several: {
    type: 'alert',
    title: 'Aggiunte',
    inputs: CHOICES.map((label, at) => ({ type: 'checkbox', id: String(at), label, checked: at < 2 })),
    buttons: ['Annulla', 'Conferma'],
  },
  ActionSheet: {
    type: 'actionsheet',
    title: 'Scegli la carta',
    buttons: [
      { text: 'Visa **** 4242', icon: 'card' },
      { text: 'Nuova carta', icon: 'add' },
      { text: 'Elimina', icon: 'trash', destructive: true },
      { text: 'Annulla', icon: 'close', cancel: true },
    ],
  },
  PopupMenu: {
    type: 'menu',
    items: [
      { id: 1, title: 'Modifica', icon: 'create' },
      { id: 2, title: 'Condividi', icon: 'share', subtitle: 'con gli amici' },
      { id: 3, title: 'Elimina', icon: 'trash', disabled: true },
    ],
  },
  Toast: { type: 'toast', message: 'Prodotto aggiunto al carrello', showCloseButton: true },
  Loading: { type: 'loading', message: 'Caricamento negozi in corso..' },
} as const satisfies Record<string, PopupOptions>

/**
 * Each key of the table becomes the name of a screen and the title of its page, and each class
 * keeps its own `options` from the callback. A new entry in the table is therefore enough for a
 * new screen.
 */
export const popupGroups = Object.entries(POPUPS).map(
  ([name, options]) =>
    class extends screenOf(name, {
      page: samplePage(name, {
        open: button({ label: 'Aperto da qui' }),
        other: button({ label: 'Un altro', outline: true }),
      }),
    }) {
      override async onLoad(): Promise<void> {
        const { open } = this.page.samples
        // Set before the first wait, so the button works even while the popup that opens by itself
        // is still pending.
        open.onClick = () => this.open()
        // Some popups stand beside an element, which must be on the page first.
        await this.app.sleep(1)
        // `onLoad` ends only when the popup's promise settles, and fails if that one fails.
        await this.open()
      }

      private open(): Promise<unknown> {
        // Only a menu gets `refObj`, the id of the button it stands beside.
        const beside = options.type === 'menu' ? { refObj: this.page.samples.open.id } : {}
        // Both parts are spread into a new object, so the shared entry in the table never receives
        // a `refObj`.
        return this.app.popup({ ...options, ...beside })
      }
    },
)
