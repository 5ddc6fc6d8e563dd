// The shop's counter: who works when, what came in, what is to do first, a note, and who signed for a delivery. All of it
// is still there after a reload, and whoever else looks sees it.

import { box, DataMap, image, plainButton, screenOf } from '../../../runtime'
import { calendar } from '../../../runtime/view/sets/calendar'
import { chart } from '../../../runtime/view/sets/chart'
import { gauge, signaturePad } from '../../../runtime/view/sets/drawn'
import { htmlEditor } from '../../../runtime/view/sets/editors'
import { dropZone } from '../../../runtime/view/sets/files'
import { listSorter } from '../../../runtime/view/sets/lists'
import { CounterSheets } from '../data/counter'

const sheet = (title: string) => box({ tag: 'h2', text: title })
const column = (name: string, datatype: 'vc' | 'i' = 'vc') => ({ name, datatype, pk: name === 'Codice' })

const SHIFTS = [['1', 'Anna al banco', '2027-03-01T17:00', '2027-03-01T21:00']]
const TAKINGS = [
  ['Ven', 340],
  ['Sab', 510],
  ['Dom', 400],
]
const TASKS = ['Sfornare il pane', 'Chiamare il mugnaio', 'Pulire il forno']
const GOAL = 2000

/** A picture has its room before it has arrived, so that the button below it doesn't move away under a finger. */
const PICTURE = { width: '120px', height: '120px', objectFit: 'cover', margin: '4px' }

export class Counter extends screenOf('Counter', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'Il banco' }),
      shiftsTitle: sheet('Turni'),
      shifts: calendar({
        calendarView: 'timeGridWeek',
        theme: 'litera',
        calendarOptions: { editable: true, selectable: true, initialDate: '2027-03-01' },
        style: { height: '420px' },
      }),
      takingsTitle: sheet('Incassi'),
      takings: chart({ type: 'bar', style: { height: '200px' } }),
      total: gauge({ maxValue: GOAL, units: 'euro', style: { height: '180px' } }),
      tasksTitle: sheet('Da fare'),
      tasks: box({
        children: {
          row: box({
            style: { display: 'flex', alignItems: 'center', justifyContent: 'space-between' },
            children: { text: box({}), handle: listSorter() },
          }),
        },
      }),
      noteTitle: sheet('Appunti'),
      note: htmlEditor({ btns: 'strong,em;unorderedList', autogrow: true }),
      signatureTitle: sheet('Firma di chi ritira'),
      pad: signaturePad({ penColor: '#123a6b' }),
      signature: image({ visible: false, style: { maxWidth: '200px' } }),
      picturesTitle: sheet('Foto'),
      drop: dropZone({ acceptedFiles: 'image/*', defaultMessage: 'Trascina qui le foto, o tocca' }),
      pictures: box({ children: { one: image({ style: PICTURE }) } }),
      save: plainButton({ className: 'main', text: 'Salva il banco' }),
      answer: box({ tag: 'p', className: 'answer' }),
    },
  }),
}) {
  private shifts!: DataMap
  private takings!: DataMap
  private tasks: string[] = []
  private pictures: string[] = []
  private signature = ''

  override onBuild(): void {
    const { drop, pad, pictures, save, shifts, takings, tasks } = this.card
    tasks.removeChild(tasks.row)
    pictures.removeChild(pictures.one)
    this.shifts = this.addRows('turni', ['Codice', 'Titolo', 'Dal', 'Al'], shifts)
    this.takings = this.addRows('incassi', ['Giorno', 'Incasso'], takings)
    shifts.onSelect = ({ start, end }) =>
      shifts.addEvent(String(Date.now()), 'Nuovo turno', start, end ?? start)
    pad.onEnd = async () => {
      this.signature = await pad.toDataUrl()
    }
    drop.onUpload = async (files) => {
      for (const file of files) this.addPicture(await CounterSheets.keep(this.app, file))
    }
    save.onClick = () => this.save()
  }

  override async onLoad(): Promise<void> {
    const sheets = await CounterSheets.read(this.app)
    const read = <T>(name: string, usual: T): T => (sheets[name] ? (JSON.parse(sheets[name]) as T) : usual)
    const takings = read('incassi', TAKINGS)
    for (const row of read('turni', SHIFTS)) this.shifts.insert(recordOf(this.shifts, row))
    for (const row of takings) this.takings.insert(recordOf(this.takings, row))
    for (const task of read('compiti', TASKS)) this.addTask(task)
    for (const address of read<string[]>('foto', [])) this.addPicture(address)
    const { note, signature, total } = this.card
    note.value = read('appunti', 'Domani arriva la <b>farina</b>.')
    total.value = takings.reduce((sum, [, amount]) => sum + Number(amount), 0)
    this.signature = read('firma', '')
    signature.visible = this.signature !== ''
    signature.src = this.signature
  }

  private addRows(
    name: string,
    columns: readonly string[],
    element: Parameters<DataMap['attachElement']>[0],
  ): DataMap {
    const schema = { p: columns.map((one) => column(one, one === 'Incasso' ? 'i' : 'vc')) }
    const map = this.addPart(new DataMap(this, { name, schema }))
    map.onBind = () => map.attachElement(element)
    return map
  }

  private addTask(text: string): void {
    const { tasks } = this.card
    const row = tasks.row.clone()
    row.text.innerText = text
    row.handle.onReorder = ({ newIndex }) => {
      const others = this.tasks.filter((one) => one !== text)
      this.tasks = others.toSpliced(newIndex, 0, text)
    }
    tasks.appendChild(row)
    this.tasks.push(text)
  }

  private addPicture(address: string): void {
    const { pictures } = this.card
    const picture = pictures.one.clone()
    picture.src = `${this.app.sync!.serverUrl}${address}`
    pictures.appendChild(picture)
    this.pictures.push(address)
  }

  private async save(): Promise<void> {
    const { answer, note } = this.card
    answer.innerText = 'Un momento…'
    const sheets = {
      turni: rowsOf(this.shifts),
      incassi: rowsOf(this.takings),
      compiti: this.tasks,
      appunti: note.value ?? '',
      foto: this.pictures,
      firma: this.signature,
    }
    for (const [name, rows] of Object.entries(sheets))
      await CounterSheets.write(this.app, name, JSON.stringify(rows))
    answer.innerText = 'Salvato'
  }
}

const namesOf = (map: DataMap): string[] => [...(map.schema?.columns.keys() ?? [])]

const recordOf = (map: DataMap, row: readonly unknown[]): Record<string, unknown> =>
  Object.fromEntries(namesOf(map).map((name, at) => [name, row[at]]))

const rowsOf = (map: DataMap): unknown[][] =>
  map.rows.flatMap((row) => (row ? [namesOf(map).map((name) => Reflect.get(row, name) as unknown)] : []))
