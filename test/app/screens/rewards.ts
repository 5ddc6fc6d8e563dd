// A list from the database. It grows while the user scrolls. A change in a row and a change above the list reach the
// same record.

import { dbVyk } from '../../../app/tables/dbVyk'
import { box, DataMap, field, plainButton, plainInput, screenOf, table } from '../../../runtime'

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

  private addMap(name: string): DataMap {
    const rewards = this.addPart(new DataMap(this, { name, pageSize: 20, orderBy: 'Punti, Immagine' }))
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
    return rewards
  }

  override async onLoad(): Promise<void> {
    const { rewards } = this
    await rewards.load()
    // Invented rows are only added to a phone's own database.
    if (rewards.length > 0 || !this.app.runsLocally()) return
    // No list shows them before they are stored. Otherwise it would be filled twice.
    const invented = this.addMap('invented')
    for (let i = 1; i <= COUNT; i++) invented.insert({ Immagine: `Premio ${i}`, Punti: 10 * i })
    await dbVyk(this.app).transaction(() => invented.save())
    await rewards.reload()
  }

  private async save(): Promise<void> {
    this.card.answer.innerText = (await this.rewards.save()) ? 'Salvato.' : 'Non salvato.'
  }
}
