// The screen for finding an address, by its text or by a tap on the map. When the maps service doesn't answer, the user
// types the address. It then has no position, which only a delivery needs.

import { plainText } from '../../../common/texts'
import type { TranslatableText } from '../../../common/texts'
import {
  autoComplete,
  box,
  button,
  buttons,
  content,
  footer,
  header,
  icon,
  inBackground,
  item,
  map,
  navBar,
  page,
  screenOf,
  text,
  title,
  translatorOf,
} from '../../../runtime'
import type { FoundPlace, MapPlace } from '../../../runtime'
import { getAddressList } from '../../library/positions'
import { getIndirizzoFromLocation, Indirizzo, SENZA_NUMERO, addressText } from '../../data/accounts/indirizzo'
import type { ChosenAddress } from '../../data/accounts/indirizzo'
import { Main } from '../navigation/main'
import { Actions } from './actions'
import { formField } from './forms'
import { hasNetwork, showMessage } from './messages'
import { BACK } from './topBar'

const NON_TROVATO = { t: "Impossibile recuperare l'indirizzo" }
const RICERCA = { t: 'Ricerca posizione...' }
const SILENZIO = {
  t: "La mappa non risponde. Scrivi l'indirizzo qui sotto: prima di una consegna a domicilio dovrai ritrovarlo sulla mappa.",
}
const SENZA_CIVICO = {
  t: 'Manca il numero civico: scrivilo, oppure salva di nuovo se il tuo indirizzo non lo prevede.',
}
const COMPILA = { t: "Compila tutti i campi dell'indirizzo" }

/** Milliseconds after which the maps service counts as unavailable. */
const PATIENCE = 10_000
/** Milliseconds between two questions whether it answers again. */
const PAUSE = 2000
const MARKER = 'last'
const ZOOM = 16

/** The parts of the address in the order of the form. */
const PARTS = {
  Indirizzo: formField({ label: 'Via *', width: 'most' }),
  Civico: formField({ label: 'Civico *', width: 'quarter' }),
  Citta: formField({ label: 'Città *', width: 'half' }),
  Provincia: formField({ label: 'Prov. *', width: 'quarter', maxLength: 2 }),
  Cap: formField({ label: 'CAP *', width: 'quarter', maxLength: 5 }),
}
type Part = keyof typeof PARTS
const NAMES = Object.keys(PARTS) as Part[]
/** While the maps service answers, only it fills these parts. */
const FOUND = NAMES.filter((name) => name !== 'Civico')

export class GoogleMaps extends screenOf('GoogleMaps', {
  page: page({
    children: {
      header: header({
        children: {
          navbar: navBar({
            ...BACK,
            children: {
              title: title({ text: 'Mappa' }),
              buttons: buttons({
                children: { btnSave: button({ icon: 'checkmark-circle', title: 'Salva', color: 'primary' }) },
              }),
            },
          }),
        },
      }),
      footer: footer({
        children: {
          form: box({ className: 'form-grid px-3 pt-2', children: PARTS }),
          hint: text({
            type: 'p',
            className: 'quiet font-13 px-3',
            text: 'Se il tuo indirizzo non prevede un numero civico scrivere "SN"',
          }),
        },
      }),
      content: content({
        children: {
          finder: box({
            className: 'address-finder',
            children: {
              search: item({
                className: 'input-stacked',
                children: {
                  icon: icon({ icon: 'search' }),
                  field: autoComplete({
                    label: 'Indirizzo',
                    labelPosition: 'hidden',
                    placeholder: 'Indirizzo',
                    autoAccept: true,
                    clear: true,
                  }),
                },
              }),
              btnGps: button({
                label: 'Usa gps',
                clear: true,
                size: 'small',
                className: 'ml-auto',
                visible: false,
              }),
              state: text({ type: 'p', className: 'map-state bg-color-gray-v4', visible: false }),
              map: map({ zoom: ZOOM, options: { disableDefaultUI: true } }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private indirizzo!: Indirizzo
  private lookups = 0
  /** The last question to the maps service, while it runs. */
  private lookup: Promise<boolean> | undefined
  private isSilent = false
  private isAskedAgain = false

  override async onLoad({ objIndirizzo }: ChosenAddress): Promise<void> {
    const { app } = this
    const { header: top, footer: foot, content: middle } = this.page
    const { search, btnGps, map: shown } = middle.finder
    const actions = new Actions(app)
    search.field.onFilter = () => this.suggest()
    search.field.onChange = () => this.find(plainText(search.field.value ?? ''))
    shown.onClick = ({ lat, lng }) => this.find({ lat, lng })
    // The button is only for apps that ask where the user is now. Others ask for the address where he lives.
    btnGps.visible = app.appAttiva?.MdlAgenzia === true
    btnGps.onClick = () => actions.run(() => this.findMe())
    const number = foot.form.Civico.item.field
    number.onChange = () => {
      if (!number.value) number.value = SENZA_NUMERO
    }
    // Whoever wants to type his street here is led to where he can.
    for (const name of FOUND) {
      const { item: part } = foot.form[name]
      part.onClick = () => {
        if (!this.isSilent) search.field.focus()
      }
      // Somebody listens, so it reports each letter, and the map takes nothing from whoever still types.
      part.field.onInput = () => undefined
    }
    top.navbar.buttons.btnSave.onClick = () => actions.leave(() => this.save())
    this.letType(false)
    this.showAddress(objIndirizzo)
    const { Completo, Latitudine } = objIndirizzo
    if (Completo && !Latitudine) await this.find(Completo)
    else await this.showTown()
  }

  /** Shows the town on the map. Also finds out whether the service answers. */
  private async showTown(): Promise<void> {
    this.say(RICERCA)
    const found = await this.ask(this.app.appAttiva?.IndirizzoGeo ?? '')
    if (found && !this.lookup) this.say()
    const [town] = found ?? []
    if (town && !this.indirizzo.Latitudine) this.page.content.finder.map.center = town.geometry.location
  }

  private async findMe(): Promise<void> {
    const { device, dttobj } = this.app
    try {
      const position = await device.geolocation.getCurrentPosition({ enableHighAccuracy: true })
      const { latitude, longitude } = position as { latitude: number; longitude: number }
      await this.find({ latitude, longitude })
    } catch (error) {
      dttobj.addWarning('', `The device doesn't tell its position: ${String(error)}`)
      await showMessage(this.app, NON_TROVATO)
    }
  }

  /** Suggests addresses for the text in the field. The text may have changed when the answer comes. */
  private async suggest(): Promise<void> {
    const { search, map: shown } = this.page.content.finder
    const input = search.field.filter ?? ''
    const question = { input, componentRestrictions: { country: 'it' }, types: ['address'] }
    const found = await this.patiently(shown.getPlacePredictions(question))
    if (search.field.filter === input) search.field.list = getAddressList(found)
  }

  /** Looks up an address. False when there is none, which the user is told. */
  private find(place: MapPlace): Promise<boolean> {
    const lookup = this.lookUp(place, ++this.lookups)
    this.lookup = lookup
    return lookup
  }

  private async lookUp(place: MapPlace, number: number): Promise<boolean> {
    this.say(RICERCA)
    const found = await this.ask(place)
    // Only the answer to the last question counts.
    if (number !== this.lookups) return this.lookup ?? true
    this.lookup = undefined
    if (!found) return false
    this.say()
    const indirizzo = getIndirizzoFromLocation(this.app, found)
    if (indirizzo) this.showAddress(indirizzo)
    else await showMessage(this.app, NON_TROVATO)
    return indirizzo !== null
  }

  /** Nothing when the service doesn't answer. */
  private ask(place: MapPlace): Promise<readonly FoundPlace[] | undefined> {
    return this.patiently(this.page.content.finder.map.geocodeLocation(place))
  }

  private async patiently<T>(answer: Promise<T | undefined>): Promise<T | undefined> {
    const found = (await Promise.race([answer, this.app.sleep(PATIENCE)])) ?? undefined
    this.letType(found === undefined)
    return found
  }

  private letType(isSilent: boolean): void {
    const { form } = this.page.footer
    for (const name of FOUND) form[name].item.field.disabled = !isSilent
    if (isSilent) this.say(SILENZIO)
    else if (this.isSilent) this.say()
    this.isSilent = isSilent
    if (isSilent && !this.isAskedAgain) inBackground(this.app, () => this.askAgain())
  }

  /** When the service answers again, it finds what its user has looked for, unless he types the parts himself. */
  private async askAgain(): Promise<void> {
    const { app } = this
    const { map: shown, search } = this.page.content.finder
    const isWanted = (): boolean => this.isOpen && this.isSilent && !this.hasTypedParts
    const service = { answers: false }
    const ask = async (): Promise<void> => {
      const found = await shown.geocodeLocation(app.appAttiva?.IndirizzoGeo ?? '')
      service.answers ||= found !== undefined
    }
    this.isAskedAgain = true
    while (!service.answers && isWanted()) {
      await app.sleep(PAUSE)
      // A late answer counts, too.
      if (hasNetwork(app)) await Promise.race([ask().catch(() => undefined), app.sleep(PAUSE)])
    }
    this.isAskedAgain = false
    if (!isWanted()) return
    this.letType(false)
    const typed = search.field.filter?.trim()
    await (typed && typed !== this.indirizzo.Completo ? this.find(typed) : this.showTown())
  }

  private get hasTypedParts(): boolean {
    const { form } = this.page.footer
    return FOUND.some((name) => (form[name].item.field.value ?? '') !== (this.indirizzo[name] ?? ''))
  }

  private say(words?: TranslatableText): void {
    const { state } = this.page.content.finder
    state.visible = words !== undefined
    state.innerText = words ? translatorOf(this.app)(words) : ''
  }

  private showAddress(indirizzo: Indirizzo): void {
    this.indirizzo = indirizzo
    const { finder } = this.page.content
    const { form } = this.page.footer
    for (const name of NAMES) form[name].item.field.value = indirizzo[name] ?? ''
    form.Civico.item.field.value = indirizzo.Civico || SENZA_NUMERO
    finder.search.field.filter = indirizzo.Completo
    const { Latitudine: lat, Longitudine: lng } = indirizzo
    if (!lat || !lng) return
    finder.map.center = { lat, lng }
    finder.map.removeMarker(MARKER)
    finder.map.addMarker(MARKER, { lat, lng }, { animation: 'drop' })
  }

  // --- Saving ---

  private async save(): Promise<void> {
    if (!(await this.takeTyped())) return
    const { form } = this.page.footer
    const values = NAMES.map((name) => [name, String(form[name].item.field.value ?? '').trim()])
    const parts = Object.fromEntries(values) as Record<Part, string>
    if (NAMES.some((name) => !parts[name])) return showMessage(this.app, COMPILA)
    if (!this.indirizzo.Civico && parts.Civico === SENZA_NUMERO) {
      // Whoever saves again has read that.
      this.indirizzo.Civico = SENZA_NUMERO
      await showMessage(this.app, SENZA_CIVICO)
      const { field } = form.Civico.item
      field.focus()
      // What he types takes the place of "SN".
      return field.setSelection(0, SENZA_NUMERO.length)
    }
    const Completo = addressText(parts)
    const objIndirizzo = new Indirizzo(this.app, { ...parts, Completo, ...(await this.positionOf(Completo)) })
    if (this.isOpen) Main.pop(this.app, undefined, { objIndirizzo } satisfies ChosenAddress)
  }

  /** When somebody types an address and saves at once, the typed address counts, and not the one before. */
  private async takeTyped(): Promise<boolean> {
    const typed = this.page.content.finder.search.field.filter?.trim()
    if (!this.lookup && (this.isSilent || !typed || typed === this.indirizzo.Completo)) return true
    return this.lookup ?? this.find(typed!)
  }

  /** The position of the house if the service knows it, and otherwise that of the street. */
  private async positionOf(Completo: string): Promise<Partial<Indirizzo>> {
    const { Latitudine, Longitudine } = this.indirizzo
    const [place] = (this.isSilent ? undefined : await this.ask(Completo)) ?? []
    if (place) return { Latitudine: place.geometry.location.lat, Longitudine: place.geometry.location.lng }
    return this.isSilent ? {} : { Latitudine, Longitudine }
  }
}
