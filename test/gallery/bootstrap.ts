/*
 * Shows the widgets of the Bootstrap set on four screens: buttons, boxes, navigation and fields.
 * Each screen is a constant tree of widgets that goes through "samplePage", which also takes the
 * heading, into "screenOf". The states to be seen, such as active, disabled, collapsed or wrong,
 * are written into the tree as properties, so nothing has to be clicked to see them. Only the
 * screen of boxes adds handlers of its own, which find their widgets by the keys of the tree. The
 * screens share no state and can be changed one by one.
 */
import { screenOf } from '../../runtime'
import { bootstrap } from '../../runtime/view/sets/bootstrap'
import { samplePage } from './sample'
import { resMap } from '../../app/resMap'

/**
 * The widgets are taken out of the set because the runtime exports "button", "text" and "navBar"
 * as well, for the mobile screens, and those take other properties: a "navBar" there has a
 * "backButton", one here can be "inverted". An import of the same name from the runtime would
 * clash with these. The two menu widgets get shorter names for use below.
 */
const {
  addon,
  alert,
  button,
  carousel,
  cell,
  container,
  dDMenu: menu,
  dDMenuItem: menuItem,
  dropDown,
  form,
  group,
  icon,
  input,
  listItem,
  mediaObject,
  modal,
  nav,
  navBar,
  navLink,
  navSection,
  panel,
  panelSection,
  progress,
  row,
  text,
  well,
} = bootstrap

/**
 * Begins with single buttons, one for each style, where the one without "btnstyle" shows the
 * default look. A group's "type" decides how the buttons in it behave: in "btn-radio" one choice
 * replaces the other, so just one starts active, while in "btn-check" each button is on or off by
 * itself. Both sit in an outer group of type "tb", which makes one bar of them. A drop-down
 * consists of the button that opens it and the menu. In the first menu the header, the divider and
 * the disabled entry can't be chosen, which leaves "Stampa" and "Invia".
 */
export class BootstrapButtons extends screenOf('BootstrapButtons', {
  page: samplePage('Bootstrap: pulsanti', {
    usual: button({ label: 'Annulla' }),
    primary: button({ btnstyle: 'primary', icon: 'ok', label: 'Salva' }),
    info: button({ btnstyle: 'info', height: 'sm', label: 'Dettagli' }),
    warning: button({ btnstyle: 'warning', label: 'Attenzione' }),
    danger: button({ btnstyle: 'danger', icon: 'trash', label: 'Elimina' }),
    link: button({ btnstyle: 'link', label: 'Condizioni' }),
    off: button({ disabled: true, label: 'Chiuso' }),
    wide: button({ btnstyle: 'success', height: 'lg', block: true, label: 'Conferma' }),
    favourite: button({ toggleable: true, active: true, icon: 'star', label: 'Preferito' }),
    bar: group({
      type: 'tb',
      style: { marginTop: '12px' },
      children: {
        taste: group({
          type: 'btn-radio',
          children: {
            sweet: button({ active: true, label: 'Dolce' }),
            salty: button({ label: 'Salato' }),
          },
        }),
        extras: group({
          type: 'btn-check',
          children: { oil: button({ label: 'Olio' }), basil: button({ active: true, label: 'Basilico' }) },
        }),
      },
    }),
    justified: group({
      justified: true,
      style: { marginTop: '12px' },
      children: { day: button({ label: 'Giorno' }), week: button({ label: 'Settimana' }) },
    }),
    menu: dropDown({
      style: { marginTop: '12px' },
      children: {
        open: button({ btnstyle: 'primary', label: 'Azioni' }),
        items: menu({
          children: {
            head: menuItem({ type: 'header', text: 'Ordine' }),
            print: menuItem({ text: 'Stampa' }),
            send: menuItem({ text: 'Invia' }),
            line: menuItem({ type: 'divider' }),
            remove: menuItem({ disabled: true, text: 'Elimina' }),
          },
        }),
      },
    }),
    split: dropDown({
      type: 'du',
      style: { marginTop: '12px', marginLeft: '12px' },
      children: {
        open: button({ split: true, label: 'Paga' }),
        items: menu({ rightAligned: true, children: { later: menuItem({ text: 'Alla consegna' }) } }),
      },
    }),
    hint: button({
      label: 'Che cos’è?',
      style: { marginTop: '12px', marginLeft: '12px' },
      popover: {
        title: 'Fascia oraria',
        content: 'L’ora in cui arriva <b>la consegna</b>.',
        placement: 'top',
      },
    }),
  }),
}) {}

/**
 * The keys "open", "ask", "box", "foot" and "save" are used again in "onBuild", so whoever renames
 * one here has to do it there, too. The box starts invisible and appears only through the handler
 * of "open". Of the two panels the first starts open and the second collapsed, so both states are
 * seen at once. List items come in both forms: the first is built from children, the others have
 * just a text. The picture's address is looked up in "resMap", and the exclamation mark only
 * quiets the type checker: without an entry "pizzeria" the source would be undefined.
 */
export class BootstrapBoxes extends screenOf('BootstrapBoxes', {
  page: samplePage('Bootstrap: riquadri', {
    open: button({ label: 'Apri', btnstyle: 'primary' }),
    ask: button({ label: 'Chiedi' }),
    notice: alert({
      type: 'warning',
      dismissible: true,
      text: 'Oggi si chiude alle 21.',
      style: { marginTop: '12px' },
    }),
    loaded: progress({ value: 40, hasLabel: true }),
    moving: progress({ value: 70, type: 'success', striped: true, active: true }),
    panels: group({
      type: 'panel',
      children: {
        hours: panel({
          type: 'info',
          collapsible: true,
          children: {
            head: panelSection({ type: 'heading', text: 'Orari' }),
            body: panelSection({ type: 'body', text: 'Tutti i giorni dalle 18 alle 23.' }),
          },
        }),
        place: panel({
          collapsible: true,
          collapsed: true,
          children: {
            head: panelSection({ type: 'heading', text: 'Dove siamo' }),
            body: panelSection({ type: 'body', text: 'Via Roma 1' }),
          },
        }),
      },
    }),
    well: well({ height: 'well-sm', text: 'Consegna gratuita sopra i 20 euro.' }),
    list: group({
      type: 'list',
      children: {
        first: listItem({
          active: true,
          children: {
            caption: text({ tag: 'h4', text: 'Margherita' }),
            note: text({ tag: 'p', text: 'Pomodoro e mozzarella' }),
          },
        }),
        second: listItem({ itemStyle: 'success', text: 'Marinara' }),
        third: listItem({ disabled: true, text: 'Diavola' }),
      },
    }),
    media: group({
      type: 'mediaitem',
      children: {
        picture: mediaObject({ src: resMap.get('pizzeria')! }),
        body: group({
          type: 'mediabody',
          children: {
            caption: text({ tag: 'h4', text: 'Da Gino' }),
            note: text({ text: 'Pizze cotte a legna', txtStyle: 'text-muted' }),
          },
        }),
      },
    }),
    box: modal({
      visible: false,
      closeButton: true,
      width: 'sm',
      children: {
        head: group({
          type: 'modalheader',
          children: { title: text({ tag: 'h4', text: 'Nuovo indirizzo' }) },
        }),
        body: group({ type: 'modalbody', children: { street: input({ label: 'Via', formGroup: true }) } }),
        foot: group({
          type: 'modalfooter',
          children: { save: button({ btnstyle: 'primary', label: 'Salva' }) },
        }),
      },
    }),
  }),
}) {
  /**
   * Gives the three buttons their work. It belongs here and not in the tree above, since a handler
   * needs the widgets of this very screen, and the tree is written before there is one.
   */
  override onBuild(): void {
    // What was handed to "samplePage" is found under "samples", with the same keys and nesting, as
    // in "box.foot.save".
    const { ask, box, open } = this.page.samples
    // Setting the property is all it takes to show the box. It is the same widget each time, not a
    // new one.
    open.onClick = () => (box.visible = true)
    // This only hides the box. The street that was typed is neither read nor stored.
    box.foot.save.onClick = () => (box.visible = false)
    // The question is answered later, so the handler waits for it. After a no it ends without a
    // word, and after a yes the second message follows.
    ask.onClick = async () => {
      if (await this.app.confirm('Ordine|Lo <b>annulliamo</b>?')) this.app.alert('Annullato')
    }
  }
}

/**
 * The links and the panes are separate widgets, and nothing in this tree ties them together. Which
 * pane is seen at first comes from the class names: inside "tab-content" Bootstrap hides each
 * "tab-pane" that isn't "active". So the active link "pizza" and the active pane "first" have to
 * be kept in step by hand. There are three links but two panes, because "more" opens a menu
 * instead. In the carousel all slides have the same height of 120px, so the box doesn't jump when
 * a longer text comes, and the wide padding at the sides keeps the text clear of the controls.
 */
export class BootstrapPages extends screenOf('BootstrapPages', {
  page: samplePage('Bootstrap: pagine', {
    bar: navBar({
      children: {
        head: navSection({ type: 'header', children: { caption: text({ text: 'Da Gino' }) } }),
        body: navSection({
          children: {
            links: nav({
              type: 'nav',
              children: { menu: navLink({ active: true, text: 'Menu' }), hours: navLink({ text: 'Orari' }) },
            }),
          },
        }),
      },
    }),
    dark: navBar({
      inverted: true,
      children: { head: navSection({ type: 'header', children: { caption: text({ text: 'Di sera' }) } }) },
    }),
    tabs: nav({
      type: 'tab',
      children: {
        pizza: navLink({ active: true, text: 'Pizze' }),
        sweets: navLink({ text: 'Dolci' }),
        more: navLink({
          text: 'Altro',
          children: { items: menu({ children: { wine: menuItem({ text: 'Vini' }) } }) },
        }),
      },
    }),
    pages: container({
      type: 'container-fluid',
      className: 'tab-content',
      children: {
        first: well({ className: 'tab-pane active', text: 'Margherita, Marinara' }),
        second: well({ className: 'tab-pane', text: 'Tiramisù, Cannoli' }),
      },
    }),
    way: nav({
      type: 'bc',
      children: { home: navLink({ text: 'Negozi' }), shop: navLink({ active: true, text: 'Da Gino' }) },
    }),
    numbers: nav({
      type: 'pag',
      children: {
        one: navLink({ active: true, text: '1' }),
        two: navLink({ text: '2' }),
        three: navLink({ text: '3' }),
      },
    }),
    steps: nav({
      type: 'pgr',
      children: { before: navLink({ disabled: true, text: 'Indietro' }), next: navLink({ text: 'Avanti' }) },
    }),
    pills: nav({
      type: 'pill',
      stacked: true,
      children: { one: navLink({ active: true, text: 'Oggi' }), two: navLink({ text: 'Domani' }) },
    }),
    slides: carousel({
      controls: true,
      indicators: true,
      style: { marginTop: '12px' },
      children: {
        one: well({
          text: 'Lunedì: due pizze al prezzo di una',
          style: { height: '120px', padding: '20px 60px' },
        }),
        two: well({ text: 'Martedì: gelato in omaggio', style: { height: '120px', padding: '20px 60px' } }),
        three: well({
          text: 'Mercoledì: consegna gratuita',
          style: { height: '120px', padding: '20px 60px' },
        }),
      },
    }),
  }),
}) {}

/**
 * Shows fields in a usual form and in a horizontal one, then the grid. The picker for the delivery
 * leaves out day 0, which is Sunday, and allows the hours 18 to 21 in steps of 15 minutes: the
 * first time of a day is 18:00, the last 21:45. The two radio fields share the group "pay", so
 * choosing one clears the other, and only one may start checked. Bootstrap's grid has twelve
 * columns: the left cell takes 6, the right one leaves 2 free and takes 4, which fills the row
 * exactly. Anything wider would wrap.
 */
export class BootstrapFields extends screenOf('BootstrapFields', {
  page: samplePage('Bootstrap: campi', {
    form: form({
      children: {
        caption: input({ formGroup: true, label: 'Nome', value: 'Anna', helpText: 'Come sul campanello' }),
        mail: input({
          formGroup: true,
          label: 'Email',
          type: 'email',
          value: 'anna@',
          errorText: 'Scrivi un indirizzo completo',
          feedback: true,
        }),
        good: input({ formGroup: true, label: 'Coupon', value: 'ESTATE', state: 'success', feedback: true }),
        day: input({ formGroup: true, label: 'Giorno', type: 'date', value: '2027-03-05' }),
        delivery: input({
          formGroup: true,
          label: 'Consegna (mai di domenica)',
          type: 'datetime',
          datePicker: true,
          pickerOptions: {
            daysOfWeekDisabled: [0],
            enabledHours: [18, 19, 20, 21],
            stepping: 15,
            calendarWeeks: true,
            showTodayButton: true,
            showClear: true,
            showClose: true,
          },
        }),
        notes: input({ formGroup: true, label: 'Note', type: 'textarea', height: 'lg' }),
        size: input({
          formGroup: true,
          label: 'Formato',
          type: 'select',
          list: [
            { v: 'n', n: 'Normale' },
            { v: 'm', n: 'Maxi' },
          ],
        }),
        news: input({ type: 'checkbox', label: 'Scrivetemi le novità', checked: true }),
        cash: input({ type: 'radio', radioGroup: 'pay', label: 'Contanti', inline: true, checked: true }),
        card: input({ type: 'radio', radioGroup: 'pay', label: 'Carta', inline: true }),
        price: group({
          type: 'input',
          children: {
            sign: addon({ children: { icon: icon({ icon: 'usd' }) } }),
            amount: input({ label: 'Importo', type: 'number', value: 20 }),
            go: addon({ children: { ok: button({ label: 'Paga' }) } }),
          },
        }),
      },
    }),
    wide: form({
      horizontal: true,
      style: { marginTop: '12px' },
      children: { street: input({ formGroup: true, xs: 8, label: 'Via', value: 'Roma 1' }) },
    }),
    grid: row({
      children: {
        left: cell({ xs: 6, children: { one: well({ text: 'Metà' }) } }),
        right: cell({ xs: 4, offsetXs: 2, children: { two: well({ text: 'Un terzo' }) } }),
      },
    }),
  }),
}) {}
