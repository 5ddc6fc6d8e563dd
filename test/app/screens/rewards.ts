// A list from the phone's own database. It grows while the user scrolls. A change in a row and a change above the list reach
// the same record.

import { box, columnsIn, DataMap, plainButton, plainInput, screenOf, source, tableOf } from '../../../runtime'
import type { Database } from '../../../runtime'
import { bottega, prize } from '../data/tables'

const COUNT = 45

export class Rewards extends screenOf('Rewards', {
  card: box({
    tag: 'section',
    className: 'card',
    children: {
      heading: box({ tag: 'h1', text: 'Premi' }),
      current: box({
        className: 'line',
        children: {
          title: box({ tag: 'p' }),
          points: plainInput({ type: 'number', title: 'Punti del premio scelto' }),
          save: plainButton({ className: 'main', text: 'Salva' }),
        },
      }),
      answer: box({ tag: 'p', className: 'answer' }),
      list: box({
        tag: 'ul',
        className: 'list',
        children: {
          row: box({
            tag: 'li',
            children: {
              title: plainButton({ className: 'text' }),
              points: plainInput({ type: 'number', title: 'Punti' }),
            },
          }),
        },
      }),
    },
  }),
}) {
  private rewards!: DataMap

  override onBuild(): void {
    const { list, current } = this.card
    const rewards = this.addMap('rewards')
    this.rewards = rewards
    rewards.onBind = () => {
      rewards.template = list.row
      rewards.linkElementToColumn('title', list.row.title)
      rewards.linkElementToColumn('points', list.row.points)
      rewards.linkElementToColumn('title', current.title)
      rewards.linkElementToColumn('points', current.points)
    }
    rewards.onRowComposition = (row, element: typeof list.row) => {
      element.title.onClick = () => (rewards.position = row.position)
    }
    current.save.onClick = () => this.save()
  }

  private addMap(name: string): DataMap {
    const rewards = this.addPart(new DataMap(this, { name, pageSize: 20, orderBy: 'points, title' }))
    rewards.schema = {
      p: [
        { name: 'id', datatype: 'id', maxlength: 36, pk: true, unbound: false },
        { name: 'title', datatype: 'vc', unbound: false },
        { name: 'points', datatype: 'i', unbound: false },
      ],
    }
    const prizes = source(prize)
    rewards.query = { type: 's', dm: bottega.name, select: columnsIn(prizes), from: [tableOf(prizes)] }
    return rewards
  }

  override async onLoad(): Promise<void> {
    const { rewards } = this
    await rewards.load()
    if (rewards.length > 0) return
    // No list shows them before they are stored. Otherwise it would be filled twice.
    const invented = this.addMap('invented')
    for (let i = 1; i <= COUNT; i++) invented.insert({ title: `Premio ${i}`, points: 10 * i })
    const database = this.app.getDefaultInstance(bottega.name) as Database
    await database.transaction(() => invented.save())
    await rewards.reload()
  }

  private async save(): Promise<void> {
    this.card.answer.innerText = (await this.rewards.save()) ? 'Salvato.' : 'Non salvato.'
  }
}
