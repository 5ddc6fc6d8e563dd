/*
 * Shows widgets that draw from data, a calendar and two kinds of charts, and a page that mixes two
 * style sets. The data screens follow one path: `onBuild` adds a `DataMap` to the screen, and its
 * `onBind` attaches the map to the widgets. Both chart screens use the same small table of orders,
 * each with an instance of its own. The last screen has designs only.
 */
import { DataMap, screenOf, text } from '../../runtime'
import type { View } from '../../runtime'
import { bootstrap } from '../../runtime/view/sets/bootstrap'
import { calendar } from '../../runtime/view/sets/calendar'
import { chart, serviceChart } from '../../runtime/view/sets/chart'
import { material } from '../../runtime/view/sets/material'
import { samplePage } from './sample'

/**
 * Only a column called 'Codice' becomes the key: `column('Titolo')` gives type 'vc' and `pk`
 * false. The table of orders has no such column and so no key.
 */
const column = (name: string, datatype: 'vc' | 'i' = 'vc') => ({ name, datatype, pk: name === 'Codice' })

export class Calendars extends screenOf('Calendars', {
  page: samplePage('Calendario', {
    shifts: calendar({
      calendarOptions: { editable: true, initialDate: '2027-03-01' },
      style: { height: '560px' },
    }),
  }),
}) {
  override onBuild(): void {
    const { shifts } = this.page.samples
    shifts.onEventClick = ({ event }) => this.app.alert(event.title)
    // The dates are kept as text, in columns of the default type 'vc'.
    const map = this.addPart(
      new DataMap(this, {
        name: 'turni',
        schema: { p: [column('Codice'), column('Titolo'), column('Dal'), column('Al')] },
      }),
    )
    // Assigned before the first row is inserted, so the handler is in place whenever the map
    // binds.
    map.onBind = () => map.attachElement(shifts)
    // Both events fall in March 2027, the month that `initialDate` opens, so they are in view at
    // once. The first has dates without a time, the second runs from 10:00 to 12:00.
    map.insert({ Codice: '1', Titolo: 'Sagra', Dal: '2027-03-05', Al: '2027-03-08' })
    map.insert({ Codice: '2', Titolo: 'Consegna', Dal: '2027-03-10T10:00', Al: '2027-03-10T12:00' })
  }
}

/**
 * The rows are inserted in the constructor, so a screen that adds this map has nothing to load.
 */
class Orders extends DataMap {
  constructor(view: View) {
    const schema = { p: [column('Giorno'), column('Pizze', 'i'), column('Gelati', 'i')] }
    super(view, { name: 'ordini', schema })
    // The names taken from each array are also the keys of the row, and must match the columns:
    // the first one becomes Giorno 'Ven', Pizze 34, Gelati 12.
    for (const [Giorno, Pizze, Gelati] of [
      ['Ven', 34, 12],
      ['Sab', 51, 28],
      ['Dom', 40, 31],
    ])
      this.insert({ Giorno, Pizze, Gelati })
  }
}

export class Charts extends screenOf('Charts', {
  page: samplePage('Grafici', {
    bars: chart({ type: 'bar', style: { height: '260px' } }),
    pie: chart({ type: 'doughnut', style: { height: '260px' } }),
  }),
}) {
  override onBuild(): void {
    const { bars, pie } = this.page.samples
    const map = this.addPart(new Orders(this))
    map.onBind = () => {
      map.attachElement(bars)
      // The bars take the map without a choice of columns. The ring is limited to one series, the
      // pizzas by day.
      map.attachElement(pie, 'data', ['Giorno', 'Pizze'])
    }
  }
}

/** A service outside draws these. Without the setting CHARTS_SCRIPT_URL nobody does. */
export class ServiceCharts extends screenOf('ServiceCharts', {
  page: samplePage('Grafici di un servizio', {
    columns: serviceChart({ type: 'ColumnChart', options: { title: 'Ordini' }, style: { height: '240px' } }),
    lines: serviceChart({ type: 'LineChart', style: { height: '240px' } }),
    chosen: text({ text: 'Tocca una colonna.' }),
  }),
}) {
  override onBuild(): void {
    const { chosen, columns, lines } = this.page.samples
    const map = this.addPart(new Orders(this))
    map.onBind = () => {
      map.attachElement(columns)
      map.attachElement(lines)
    }
    // `row` is an index into the rows of the map: 1 gives 'Hai toccato Sab.'. A null or undefined
    // `row` counts as 0 and names 'Ven'.
    columns.onSelect = ({ row }) =>
      (chosen.innerText = `Hai toccato ${String(map.rows[row ?? 0]?.getColumn('Giorno'))}.`)
    // The failure is told in the same line of text that otherwise names the day, and only the
    // first chart reports it.
    columns.onError = () => (chosen.innerText = 'Il servizio dei grafici non risponde.')
  }
}

/**
 * This has to stand above `Kits`, whose designs are built as soon as the class is defined. Members
 * of `material` keep their prefix there, so the two sets do not get mixed up.
 */
const { button, panel, panelSection } = bootstrap

export class Kits extends screenOf('Kits', {
  page: samplePage('Altri stili', {
    usual: button({ label: 'Annulla' }),
    primary: button({ btnstyle: 'primary', label: 'Salva' }),
    wide: button({ btnstyle: 'success', height: 'lg', block: true, label: 'Conferma' }),
    panel: panel({
      type: 'info',
      style: { marginTop: '12px' },
      children: {
        head: panelSection({ type: 'heading', text: 'Orari' }),
        body: panelSection({ text: 'Tutti i giorni dalle 18 alle 23.' }),
      },
    }),
    card: material.card({
      shadow: 4,
      children: {
        title: material.cardSection({
          secType: 'title',
          backColor: 'indigo',
          textColor: 'white',
          text: 'Gelateria',
        }),
        text: material.cardSection({
          secType: 'supporting-text',
          text: 'Dodici gusti, ogni giorno freschi.',
        }),
      },
    }),
  }),
}) {}
