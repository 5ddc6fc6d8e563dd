/*
 * Shows the widgets of the `material` set on three screens: page frames with tabs and a table,
 * then buttons, cards and boxes, then form fields. Each screen gives `screenOf` a name and a tree
 * of designs, and `samplePage` puts that tree below a header, where code reaches it as
 * `this.page.samples`. Only the screen with the boxes adds behaviour: its `onBuild` joins buttons
 * to the dialog, the snack bar and the popups of the app. The other two consist of their designs
 * alone.
 */
import { screenOf } from '../../runtime'
import { material } from '../../runtime/view/sets/material'
import { samplePage } from './sample'

/**
 * Other screens of the gallery import `button`, `list`, `content` and `header` from the runtime
 * itself. Here the same names mean members of `material`, so a design copied from one of those
 * screens may need other options: a button here has its words in `text`, not in `label`.
 */
const {
  button,
  card,
  cardSection,
  cell,
  content,
  dataTable,
  dialog,
  dialogActions,
  dialogContent,
  dialogTitle,
  drawer,
  footer,
  footerButton,
  footerLink,
  footerLinkList,
  footerSection,
  header,
  headerRow,
  input,
  layout,
  link,
  list,
  listAction,
  listContent,
  listIcon,
  listItem,
  menu,
  menuItem,
  navigation,
  progress,
  slider,
  snackBar,
  spinner,
  tab,
  tabBar,
  tabPanel,
  tableCell,
  tableRow,
  tableSection,
  text,
  toggle,
} = material

/**
 * The frame gets a height of its own, 400px, because it stands inside the content of a page with
 * two more samples below it. No link names a target: what ties a tab to its section is the equal
 * key, `pizza` and `sweets` in the frame, `today` and `tomorrow` in the tabs below. Rename such
 * keys in pairs. One section and one panel carry `default: true`, so that there is something to
 * show before the first click. In the table `nonNumeric` is repeated in the head and in each row,
 * since every cell is a design of its own.
 */
export class MaterialPages extends screenOf('MaterialPages', {
  page: samplePage('Material: pagine', {
    frame: layout({
      fixedHeader: true,
      fixedTabs: true,
      style: { height: '400px' },
      children: {
        head: header({
          children: {
            first: headerRow({
              children: {
                caption: text({ type: 'title', text: 'Da Gino' }),
                space: text({ type: 'spacer' }),
                orders: text({ badge: '3', text: 'Ordini' }),
              },
            }),
            tabs: headerRow({
              tabBar: true,
              children: { pizza: link({ text: 'Pizze' }), sweets: link({ text: 'Dolci' }) },
            }),
          },
        }),
        side: drawer({
          children: {
            caption: text({ type: 'title', text: 'Menu' }),
            links: navigation({
              children: { hours: link({ text: 'Orari' }), place: link({ text: 'Dove siamo' }) },
            }),
          },
        }),
        main: content({
          type: 'main',
          children: {
            pizza: content({
              type: 'section',
              default: true,
              children: {
                grid: content({
                  type: 'grid',
                  children: {
                    one: cell({ cols: 6, phoneCols: 2, shadow: 2, text: 'Margherita' }),
                    two: cell({ cols: 6, phoneCols: 2, shadow: 2, text: 'Marinara' }),
                  },
                }),
              },
            }),
            sweets: content({ type: 'section', text: 'Tiramisù' }),
          },
        }),
        foot: footer({
          children: {
            left: footerSection({
              type: 'left',
              children: {
                links: footerLinkList({ children: { terms: footerLink({ text: 'Condizioni' }) } }),
              },
            }),
            right: footerSection({
              type: 'right',
              children: { mail: footerButton({ icon: 'email', title: 'Scrivici' }) },
            }),
          },
        }),
      },
    }),
    tabs: tab({
      children: {
        bar: tabBar({ children: { today: link({ text: 'Oggi' }), tomorrow: link({ text: 'Domani' }) } }),
        today: tabPanel({ default: true, text: 'Aperto dalle 18' }),
        tomorrow: tabPanel({ text: 'Chiuso' }),
      },
    }),
    table: dataTable({
      selectable: true,
      shadow: 2,
      style: { marginTop: '12px' },
      children: {
        head: tableSection({
          type: 'head',
          children: {
            row: tableRow({
              children: {
                what: tableCell({ nonNumeric: true, text: 'Pizza' }),
                price: tableCell({ text: 'Euro' }),
              },
            }),
          },
        }),
        body: tableSection({
          type: 'body',
          children: {
            one: tableRow({
              selected: true,
              children: {
                what: tableCell({ nonNumeric: true, text: 'Margherita' }),
                price: tableCell({ text: '6,50' }),
              },
            }),
            two: tableRow({
              children: {
                what: tableCell({ nonNumeric: true, text: 'Diavola' }),
                price: tableCell({ text: '8,00' }),
              },
            }),
          },
        }),
      },
    }),
  }),
}) {}

/**
 * Two samples are incomplete by design until `onBuild` puts them to use. The dialog starts with
 * `visible: false` and waits for the button `open`, and the snack bar has no text at all, because
 * each call of `show` brings its own. The progress bar has two values on one scale: 40 for what is
 * done and 70 for what is buffered ahead of it.
 */
export class MaterialBoxes extends screenOf('MaterialBoxes', {
  page: samplePage('Material: riquadri', {
    flat: button({ text: 'Annulla' }),
    raised: button({ btnType: 'raised', color: 'indigo', ripple: true, text: 'Salva' }),
    accent: button({ color: 'accent', text: 'Dettagli' }),
    add: button({ btnType: 'mini-fab', color: 'pink', icon: 'add', title: 'Aggiungi' }),
    more: button({ btnType: 'icon', icon: 'more_vert', title: 'Altro' }),
    choices: menu({
      position: 'bottom-right',
      children: {
        print: menuItem({ text: 'Stampa' }),
        remove: menuItem({ disabled: true, text: 'Elimina' }),
      },
    }),
    open: button({ text: 'Apri' }),
    tell: button({ text: 'Messaggio' }),
    ask: button({ text: 'Chiedi' }),
    card: card({
      shadow: 4,
      children: {
        top: cardSection({ secType: 'title', backColor: 'indigo', textColor: 'white', text: 'Gelateria' }),
        about: cardSection({ secType: 'supporting-text', text: 'Dodici gusti, ogni giorno freschi.' }),
        actions: cardSection({
          secType: 'actions',
          border: true,
          children: { go: button({ color: 'teal', text: 'Ordina' }) },
        }),
      },
    }),
    list: list({
      children: {
        first: listItem({
          rows: 2,
          children: {
            icon: listIcon({ type: 'avatar', icon: 'local_pizza' }),
            middle: listContent({
              children: {
                what: text({ text: 'Margherita' }),
                note: listContent({ type: 'text', text: 'Pomodoro e mozzarella' }),
              },
            }),
            like: listAction({ icon: 'favorite', title: 'Preferita' }),
          },
        }),
      },
    }),
    loaded: progress({ progress: 40, buffer: 70 }),
    wait: spinner({ active: true, style: { marginTop: '12px' } }),
    snack: snackBar(),
    box: dialog({
      visible: false,
      children: {
        top: dialogTitle({ text: 'Nuovo indirizzo' }),
        middle: dialogContent({ text: 'Lo salviamo per la prossima volta?' }),
        bottom: dialogActions({ children: { ok: button({ color: 'indigo', text: 'Salva' }) } }),
      },
    }),
  }),
}) {
  override onBuild(): void {
    const { ask, box, open, snack, tell } = this.page.samples
    // Opening and closing both go through `box.visible`. It is one dialog that is shown and hidden
    // again, not a new one for each click.
    open.onClick = () => (box.visible = true)
    box.bottom.ok.onClick = () => (box.visible = false)
    // The reply belongs to the snack bar and not to the call of `show` below, so each message
    // shown through this bar would get the same reply.
    snack.onClick = () => this.app.alert('Di nuovo nel carrello')
    // Message and action text are passed anew at each click, as the design of the bar holds
    // neither.
    tell.onClick = () => snack.show({ message: 'Tolto dal carrello', actionText: 'Annulla' })
    // The alert waits for the prompt and then shows what it gave: the answer 'Anna' leads to an
    // alert with 'Anna'. If the prompt fails, no alert follows.
    ask.onClick = async () => this.app.alert(await this.app.prompt('Come ti chiami?', 'Anna'))
  }
}

/**
 * The two radio toggles belong together through `group: 'pay'`, and only one of them may start as
 * checked. The error text is fixed in the design beside the value 'anna@'; nothing on this screen
 * tests what is typed. For the 'icon-toggle' the label 'favorite' is the name of an icon, so the
 * words for people stand in `title`.
 */
export class MaterialFields extends screenOf('MaterialFields', {
  page: samplePage('Material: campi', {
    plain: input({ label: 'Nome', fullWidth: true }),
    floating: input({ label: 'Cognome', floatingLabel: true, value: 'Rossi', fullWidth: true }),
    wrong: input({
      label: 'Email',
      floatingLabel: true,
      value: 'anna@',
      errorText: 'Scrivi un indirizzo completo',
      fullWidth: true,
    }),
    notes: input({ label: 'Note', floatingLabel: true, type: 'textarea', fullWidth: true }),
    search: input({ label: 'Cerca', expandIcon: 'search' }),
    news: toggle({ type: 'checkbox', label: 'Novità', checked: true }),
    push: toggle({ type: 'switch', label: 'Notifiche', checked: true }),
    off: toggle({ type: 'switch', label: 'Suoni' }),
    cash: toggle({ type: 'radio', group: 'pay', label: 'Contanti', checked: true }),
    card: toggle({ type: 'radio', group: 'pay', label: 'Carta' }),
    like: toggle({ type: 'icon-toggle', label: 'favorite', title: 'Preferita', checked: true }),
    amount: slider({ title: 'Quantità', min: 0, max: 100, value: 40 }),
  }),
}) {}
