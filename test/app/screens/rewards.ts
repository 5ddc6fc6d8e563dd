// A list from the database: it grows as it is scrolled, and what is changed in a row or above the list is the same record.

import { DataMap } from '../../../server/data/dataMap'
import { dbVyk } from '../../../server/classes/DBVyk/dbVyk'
import { field, table } from '../../../server/database/query'
import type { ScreenDesign } from '../../../server/view/screen'
import { screen } from '../../../server/view/screen'

const design = {
  name: 'Rewards',
  elements: [
    {
      name: 'card',
      class: 'Container',
      tag: 'section',
      className: 'card',
      children: [
        { name: 'heading', class: 'Container', tag: 'h1', '&innerText': { t: 'Premi' } },
        {
          name: 'current',
          class: 'Container',
          className: 'line',
          children: [
            { name: 'title', class: 'Container', tag: 'p' },
            { name: 'points', class: 'Input', type: 'number', title: 'Punti del premio scelto' },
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
                { name: 'points', class: 'Input', type: 'number', title: 'Punti' },
              ],
            },
          ],
        },
      ],
    },
  ],
} as const satisfies ScreenDesign

const COUNT = 45

export class Rewards extends screen(design) {
  private rewards!: DataMap

  override onBuild(): void {
    const { list, current } = this.card
    const rewards = new DataMap(this, { name: 'rewards', pageSize: 20, orderBy: 'Punti, Immagine' })
    this.rewards = this.addPart(rewards)
    const names = ['Codice', 'Immagine', 'Punti', 'DataDa', 'DataA', 'IDApp']
    rewards.schema = {
      p: [
        { name: 'Codice', datatype: 'id', maxlength: 36, pk: true, unbound: false },
        { name: 'Immagine', datatype: 'vc', unbound: false },
        { name: 'Punti', datatype: 'i', unbound: false },
        { name: 'DataDa', datatype: 'dt', default: 'now', unbound: false },
        { name: 'DataA', datatype: 'dt', default: 'now', unbound: false },
        { name: 'IDApp', datatype: 'vc', default: 'test', unbound: false },
      ],
    }
    rewards.query = {
      type: 's',
      dm: 'DBVyk',
      select: names.map((name) => field(name)),
      from: [table('Premio')],
    }
    rewards.onBind = () => {
      rewards.template = list.row
      rewards.linkElementToColumn('Immagine', list.row.title)
      rewards.linkElementToColumn('Punti', list.row.points)
      rewards.linkElementToColumn('Immagine', current.title)
      rewards.linkElementToColumn('Punti', current.points)
    }
    rewards.onRowComposition = (row, element: typeof list.row) => {
      element.title.onClick = () => (rewards.position = row.position)
    }
    current.save.onClick = () => this.save()
  }

  override async onLoad(): Promise<void> {
    const { rewards } = this
    await rewards.load()
    // Only a phone's own store is filled with invented rows.
    if (rewards.length > 0 || !this.app.runsLocally()) return
    for (let i = 1; i <= COUNT; i++) rewards.insert({ Immagine: `Premio ${i}`, Punti: 10 * i })
    await dbVyk(this.app).transaction(() => rewards.save())
    await rewards.reload()
  }

  private async save(): Promise<void> {
    this.card.answer.innerText = (await this.rewards.save()) ? 'Salvato.' : 'Non salvato.'
  }
}
