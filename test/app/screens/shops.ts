// The shops of the cloud: the list comes page by page as it is scrolled, and the chosen shop can be renamed by whoever has
// logged in as one of its town.

import { claimIdentity } from '../../../server/classes/session/cloudChannel'
import { dataMapLists } from '../../../server/lists/runtime'
import { Collection } from '../../../server/do/collection'
import type { ScreenDesign } from '../../../server/view/screen'
import { screen } from '../../../server/view/screen'
import { Bottega } from '../bottega'
import { DEMO_LAUNCHER, DEMO_LOGIN } from '../demoTown'

const design = {
  name: 'Shops',
  elements: [
    {
      name: 'card',
      class: 'Container',
      tag: 'section',
      className: 'card',
      children: [
        { name: 'heading', class: 'Container', tag: 'h1', '&innerText': { t: 'Negozi' } },
        {
          name: 'login',
          class: 'Container',
          className: 'line',
          children: [
            {
              name: 'code',
              class: 'Input',
              type: 'text',
              autocomplete: 'off',
              title: 'Nome utente',
              '&placeholder': { t: 'Nome utente' },
            },
            {
              name: 'password',
              class: 'Input',
              type: 'password',
              title: 'Parola segreta',
              '&placeholder': { t: 'Parola segreta' },
            },
            { name: 'enter', class: 'Button', cmdKey: 'ENTER', '&innerText': { t: 'Entra' } },
          ],
        },
        {
          name: 'hint',
          class: 'Container',
          tag: 'p',
          className: 'hint',
          visible: false,
          '&innerText': { t: 'È una città inventata: con questo accesso puoi rinominare i suoi negozi.' },
        },
        {
          name: 'current',
          class: 'Container',
          className: 'line',
          children: [
            { name: 'title', class: 'Input', type: 'text', title: 'Nome del negozio scelto' },
            { name: 'save', class: 'Button', className: 'main', '&innerText': { t: 'Salva' } },
          ],
        },
        { name: 'answer', class: 'Container', tag: 'p', className: 'answer' },
        {
          name: 'list',
          class: 'Container',
          tag: 'ul',
          className: 'list',
          children: [
            {
              name: 'row',
              class: 'Container',
              tag: 'li',
              children: [
                { name: 'title', class: 'Button', className: 'text' },
                { name: 'sign', class: 'Container', tag: 'span', className: 'sign' },
              ],
            },
          ],
        },
      ],
    },
  ],
} as const satisfies ScreenDesign

const PAGE = 20

export class Shops extends screen(design) {
  private shops!: Collection<Bottega>

  override onBuild(): void {
    const { list, current, login, hint } = this.card
    const shops = new Collection<Bottega>(this, {
      name: 'shops',
      pageSize: PAGE,
      dataPageSize: PAGE,
      dataPagingMode: dataMapLists.dataPagingModes.keyset,
      orderBy: 'Nome',
    })
    this.shops = this.addPart(shops)
    shops.setRowClass(Bottega)
    shops.onBind = () => {
      shops.template = list.row
      shops.linkElementToColumn('Nome', list.row.title)
      shops.linkElementToColumn('NomeBreve', list.row.sign)
      shops.linkElementToColumn('Nome', current.title)
    }
    shops.onRowComposition = (row, element: typeof list.row) => {
      element.title.onClick = () => (shops.position = row.position)
    }
    current.save.onClick = () => this.save()
    login.enter.onClick = () => this.enter()
    if (this.app.application.info.launcherID !== DEMO_LAUNCHER) return
    login.code.value = DEMO_LOGIN.username
    login.password.value = DEMO_LOGIN.password
    hint.visible = true
  }

  override async onLoad(): Promise<void> {
    await this.shops.load()
  }

  private async enter(): Promise<void> {
    const { login, answer } = this.card
    const [username, password] = [login.code, login.password].map(({ value }) => String(value ?? '').trim())
    const loginKey = await Bottega.entra(this.app, username!, password!)
    if (loginKey)
      claimIdentity(this.app, { launcher: this.app.application.info.launcherID, username, loginKey })
    answer.innerText = loginKey ? 'Benvenuto! Ora puoi salvare.' : 'Il nome o la parola non vanno bene.'
  }

  private async save(): Promise<void> {
    const shop = this.shops.row
    if (!shop) return
    const { answer } = this.card
    answer.innerText = 'Un momento…'
    const isSaved = await shop.save()
    answer.innerText = isSaved ? `Salvato: ${shop.Nome}` : shop.getError('Nome') || shop.rowError || ''
  }
}
