// A picker of days and times, for fields whose screen says more than the browser's own picker knows: which days can't be
// chosen, or which buttons it has.

import { nextTurn } from '../../../common/turns'
import { asRecord, parseObject } from '../../../common/values'
import type { PickerOptions } from '../../../common/widgets/bootstrap'
import { create } from '../kit/create'
import { ownWords } from '../kit/ownWords'
import { isOpen, openedBy } from '../kit/dropDown'

/** Of "2027-03-01" */
const DAY_LENGTH = 10
/**
 * Counted in days, while DAY counts milliseconds. The sums with DAY hold because days are reckoned
 * in UTC, where no clock change makes one shorter or longer.
 */
const WEEK = 7
const DAY = 86_400_000
/** Monday */
const FIRST_DAY = 1
const STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -WEEK,
  ArrowDown: WEEK,
}
const MINUTES = 60
const HOURS = 24

/**
 * These must be strings that parse as a day, a time or both. Otherwise readPickerOptions drops
 * them.
 */
const DATES = new Set(['minDate', 'maxDate', 'defaultDate', 'viewDate'])
/**
 * An empty list counts as meant, too: with an empty enabledDates no day can be chosen, while
 * without the option every day passes that check.
 */
const LISTS = new Set([
  'daysOfWeekDisabled',
  'disabledDates',
  'enabledDates',
  'disabledHours',
  'enabledHours',
])

/** Without those that say nothing: screens may write false for what doesn't hold. Lists name days without their times. */
export function readPickerOptions(given: unknown): PickerOptions {
  const isMeant = ([name, value]: [string, unknown]): boolean => {
    if (DATES.has(name)) return typeof value === 'string' && isMoment(value)
    if (LISTS.has(name)) return Array.isArray(value)
    return name === 'stepping' ? Number(value) >= 1 : Boolean(value)
  }
  const meant = Object.entries(asRecord(parseObject(given))).filter(isMeant)
  const dayOf = (value: unknown): unknown => (typeof value === 'string' ? value.slice(0, DAY_LENGTH) : value)
  // Only lists are cut to days, so minDate and its like keep their times. "2027-03-01T00:00" in
  // disabledDates becomes "2027-03-01", the form that canChoose compares with; numbers of hours or
  // weekdays stay as they are.
  return Object.fromEntries(
    meant.map(([name, value]) => [name, Array.isArray(value) ? value.map(dayOf) : value]),
  )
}

/**
 * The field's value is the only record of what is chosen. The box is drawn anew from it, from the
 * options and from `current`, so any change to these while the box is open needs a draw() after
 * it.
 */
export class DatePicker {
  private readonly box = create('div', 'dropdown-menu date-picker')
  private readonly stop: () => void
  /** Of the day that has the focus. */
  private current = ''

  constructor(
    readonly field: HTMLInputElement,
    readonly options: PickerOptions,
  ) {
    const { box } = this
    box.setAttribute('kit', 'bootstrap')
    box.role = 'dialog'
    field.after(box)
    // Otherwise a phone would open its own picker, too.
    field.readOnly = true
    this.stop = openedBy(field, box, () => ({ align: 'start', distance: 2 }))
    field.addEventListener('keydown', this.onFieldKey)
    // Runs before the box shows, so that it never appears with an old month. The first of these
    // that exists gives the day with the focus: the chosen day, viewDate, defaultDate, today.
    box.addEventListener('beforetoggle', (event) => {
      if (event.newState !== 'open') return
      this.current = this.day || (options.viewDate ?? options.defaultDate ?? today()).slice(0, DAY_LENGTH)
      if (options.useCurrent && !field.value) this.choose(this.current)
      this.draw()
    })
    // Only now is the box shown, and a hidden button couldn't take the focus.
    box.addEventListener('toggle', () => isOpen(box) && this.focusDay())
    box.addEventListener('keydown', (event) => this.onKey(event))
    // The application side must know the field first.
    nextTurn(() => {
      const { defaultDate } = options
      if (defaultDate && !field.value)
        this.set(this.hasTimes ? defaultDate : defaultDate.slice(0, DAY_LENGTH))
    })
  }

  open(): void {
    if (!isOpen(this.box)) this.field.click()
  }

  /**
   * Undoes what the constructor did to the field and the page. It also lets people type again, so
   * an owner that wants the field read-only must set that after this call.
   */
  close(): void {
    this.stop()
    this.field.removeEventListener('keydown', this.onFieldKey)
    this.field.readOnly = false
    this.box.remove()
  }

  /**
   * An arrow function in a property keeps `this` and stays the same object, which
   * removeEventListener needs in close().
   */
  private readonly onFieldKey = (event: KeyboardEvent): void => {
    if (!['Enter', ' ', 'ArrowDown'].includes(event.key)) return
    // Enter could submit the form, and the other two keys could scroll the page.
    event.preventDefault()
    this.open()
  }

  private get hasDays(): boolean {
    return this.field.type !== 'time'
  }

  private get hasTimes(): boolean {
    return this.field.type !== 'date'
  }

  /** "2027-03-01", or nothing. */
  private get day(): string {
    return this.hasDays ? this.field.value.slice(0, DAY_LENGTH) : ''
  }

  private get time(): string {
    // "2027-03-01T09:30" gives "09:30", and so does a value that is a time alone.
    return /\d\d:\d\d/.exec(this.field.value)?.[0] ?? ''
  }

  private draw(): void {
    const { options, box, field } = this
    box.ariaLabel = field.labels?.[0]?.textContent || ownWords('Data', 'Date')
    // To be read before replaceChildren, which takes the old nodes out of the page and their focus
    // with them.
    const focused = box.contains(document.activeElement) ? (document.activeElement as HTMLElement) : undefined
    const now = makeButton(ownWords('Oggi', 'Today'), () => this.choose(today()))
    now.disabled = !this.canChoose(today())
    const buttons = [
      ...(options.showTodayButton ? [now] : []),
      ...(options.showClear ? [makeButton(ownWords('Cancella'), () => this.set(''))] : []),
      ...(options.showClose ? [makeButton(ownWords('Chiudi'), () => box.hidePopover())] : []),
    ]
    box.replaceChildren(
      ...(this.hasDays ? [this.drawMonth()] : []),
      ...(this.hasTimes ? [this.drawTime()] : []),
      ...(buttons.length > 0 ? [create('div', 'btn-group', ...buttons)] : []),
    )
    // After an arrow key `current` is already the new day, so the focus moves there and not to the
    // day that had it. Anything else is found again by its label or text.
    if (focused?.dataset.day) this.focusDay()
    else if (focused) this.focusNamed(focused.ariaLabel ?? focused.textContent)
  }

  private focusDay(): void {
    this.box.querySelector<HTMLElement>(`[data-day="${this.current}"]`)?.focus()
  }

  /** The new button, or choice, in the place of one that had the focus. */
  private focusNamed(name: string): void {
    for (const node of this.box.querySelectorAll<HTMLElement>('button, select'))
      if ((node.ariaLabel ?? node.textContent) === name) node.focus()
  }

  private drawMonth(): HTMLElement {
    const { current, day: chosen, options } = this
    const first = `${current.slice(0, 7)}-01`
    // The Monday on or before the first of the month. 2027-08-01 is a Sunday: (0 - 1 + 7) % 7 is 6
    // days back, 2027-07-26. Without adding WEEK the rest would be -1, and the table would begin
    // on the 2nd.
    const start = moved(first, -((weekday(first) - FIRST_DAY + WEEK) % WEEK))
    // Read as local time, and at noon, so that the day is the same in every time zone. A day alone
    // would be read as UTC midnight, which is still the day before further west.
    const title = new Date(`${current}T12:00`).toLocaleDateString(language(), {
      month: 'long',
      year: 'numeric',
    })
    // Turning the page moves only the focus day; the field keeps its value.
    const turn = (months: number, label: string, text: string): HTMLElement => {
      const button = makeButton(text, () => {
        this.current = otherMonth(current, months)
        this.draw()
      })
      button.ariaLabel = label
      return button
    }
    const table = create('table')
    const head = table.createTHead().insertRow()
    if (options.calendarWeeks) head.append(create('th', '', '#'))
    for (let at = 0; at < WEEK; at++)
      head.append(
        create(
          'th',
          '',
          new Date(`${moved(start, at)}T12:00`).toLocaleDateString(language(), { weekday: 'short' }),
        ),
      )
    const body = table.createTBody()
    for (let week = 0; ; week++) {
      const monday = moved(start, week * WEEK)
      // The first row may begin in the month before, so it isn't tested. May 2027 has rows from
      // 04-26 to 05-31 and stops at 06-07.
      if (week > 0 && monday.slice(0, 7) !== current.slice(0, 7)) break
      const row = body.insertRow()
      if (options.calendarWeeks) row.append(create('th', '', String(weekOf(monday))))
      for (let at = 0; at < WEEK; at++) {
        const day = moved(monday, at)
        const button = makeButton(String(Number(day.slice(-2))), () => this.choose(day))
        // focusDay and onKey find the day by this.
        button.dataset.day = day
        // People who use keys pass over it.
        button.ariaDisabled = String(!this.canChoose(day))
        // One day alone can be reached with Tab; the arrow keys go on from there.
        button.tabIndex = day === current ? 0 : -1
        button.classList.toggle('active', day === chosen)
        button.classList.toggle('other-month', day.slice(0, 7) !== current.slice(0, 7))
        if (day === today()) button.ariaCurrent = 'date'
        if (day === chosen) button.ariaPressed = 'true'
        row.insertCell().append(button)
      }
    }
    const bar = create(
      'div',
      'date-picker-title',
      turn(-1, ownWords('Mese prima', 'Month before'), '‹'),
      create('strong', '', title),
      turn(1, ownWords('Mese dopo', 'Month after'), '›'),
    )
    return create('div', '', bar, table)
  }

  /** Those that can be chosen. */
  private get hours(): string[] {
    // An hour that is in both lists is left out.
    const { disabledHours = [], enabledHours } = this.options
    return numbers(HOURS, 1).filter(
      (text) =>
        !disabledHours.includes(Number(text)) && (!enabledHours || enabledHours.includes(Number(text))),
    )
  }

  private get firstHour(): string {
    return this.hours[0] ?? '00'
  }

  private drawTime(): HTMLElement {
    const [hour = '', minute = ''] = this.time.split(':')
    const { hours } = this
    const choices = [
      { label: ownWords('Ore', 'Hours'), texts: hours, chosen: hour },
      { label: ownWords('Minuti'), texts: numbers(MINUTES, this.options.stepping ?? 1), chosen: minute },
    ].map(({ label, texts, chosen }) => {
      const select = create('select', 'form-control', ...texts.map((text) => create('option', '', text)))
      select.ariaLabel = label
      // A minute that the steps don't have, such as 07 with a stepping of 15, leaves the select
      // without a choice and its value empty.
      select.value = chosen
      return select
    })
    for (const select of choices)
      select.addEventListener('change', () => {
        const [at, past] = choices.map(({ value }) => value)
        // People may set one of the two first; the other then gets the first hour that can be
        // chosen, or minute 00.
        const time = `${at || this.firstHour}:${past || '00'}`
        this.set(this.hasDays ? `${this.day || today()}T${time}` : time)
      })
    return create('div', 'date-picker-time', ...choices)
  }

  /** The rest of the app hears it like anything that people type. */
  private set(value: string): void {
    // A value set by code fires no events, hence the two made here. Drawing comes last, so that it
    // shows what the listeners have left in the field.
    const { field } = this
    field.value = value
    for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }))
    if (isOpen(this.box)) this.draw()
  }

  private choose(day: string): void {
    // Days that can't be chosen are only marked with aria-disabled and still get clicks, so this
    // is what stops them.
    if (!this.canChoose(day)) return
    this.current = day
    // Another day keeps the time. With no time yet and hours from 9 on, the value becomes
    // "2027-03-01T09:00".
    this.set(this.hasTimes ? `${day}T${this.time || `${this.firstHour}:00`}` : day)
    // With times the box stays open, as the hour and the minute may still follow.
    if (!this.hasTimes && !this.options.keepOpen) this.box.hidePopover()
  }

  private canChoose(day: string): boolean {
    const { min, max } = this.field
    const { daysOfWeekDisabled = [], disabledDates = [], enabledDates } = this.options
    // Days written this way sort as text just as they do in time. Both limits count as allowed,
    // and their times are ignored: a minimum of "2027-03-01T10:00" still allows that day.
    return (
      (!min || day >= min.slice(0, DAY_LENGTH)) &&
      (!max || day <= max.slice(0, DAY_LENGTH)) &&
      !daysOfWeekDisabled.includes(weekday(day)) &&
      !disabledDates.includes(day) &&
      (!enabledDates || enabledDates.includes(day))
    )
  }

  private onKey(event: KeyboardEvent): void {
    const step = STEPS[event.key]
    const day = (event.target as HTMLElement).dataset.day
    // Keys pressed in the selects or on the other buttons keep their usual effect.
    if (!step || !day) return
    event.preventDefault()
    // This may lead into another month, which draw() then shows: ArrowUp on 2027-03-01 goes to
    // 2027-02-22.
    this.current = moved(day, step)
    this.draw()
  }
}

function makeButton(text: string, press: () => void): HTMLButtonElement {
  const button = create('button', 'btn btn-default', text)
  button.addEventListener('click', press)
  return button
}

/** That of the page. The browser may have another one. */
const language = (): string | undefined => document.documentElement.lang || undefined

/**
 * Begins at 0 and stays below `most`: 60 in steps of 25 gives 00, 25 and 50.
 */
const numbers = (most: number, step: number): string[] =>
  Array.from({ length: Math.ceil(most / step) }, (_, at) => String(at * step).padStart(2, '0'))

/** A day, a day with a time, or a time. */
const isMoment = (text: string): boolean =>
  !Number.isNaN(Date.parse(/^\d\d:/.test(text) ? `2000-01-01T${text}` : text))

const timeOf = (day: string): number => Date.parse(`${day}T00:00Z`)
const moved = (day: string, days: number): string =>
  new Date(timeOf(day) + days * DAY).toISOString().slice(0, DAY_LENGTH)
/** Sunday is 0. */
const weekday = (day: string): number => new Date(timeOf(day)).getUTCDay()

function today(): string {
  const now = new Date()
  // toISOString speaks in UTC, so the time is first shifted by the local offset. Two hours east of
  // UTC, at 00:30 on March 1, the day would otherwise still be February 28.
  return new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, DAY_LENGTH)
}

/** The same day of another month, or the last one that it has. */
function otherMonth(day: string, months: number): string {
  const [year = 0, month = 0, date = 0] = day.split('-').map(Number)
  // Day 0 of a month is the last day of the one before. From 2027-03-31 one month back this gives
  // 28, hence 2027-02-28; without the limit the date would run over into March.
  const last = new Date(Date.UTC(year, month + months, 0)).getUTCDate()
  return new Date(Date.UTC(year, month - 1 + months, Math.min(date, last))).toISOString().slice(0, DAY_LENGTH)
}

/** The number of the week that begins with this Monday. The first one has the year's first Thursday. */
function weekOf(monday: string): number {
  // The Thursday decides the year. For Monday 2026-12-28 it is 12-31, 364 days after January 1, so
  // 52 + 1 makes week 53.
  const thursday = moved(monday, 3)
  return Math.floor((timeOf(thursday) - timeOf(`${thursday.slice(0, 4)}-01-01`)) / DAY / WEEK) + 1
}
