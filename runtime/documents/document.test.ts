/*
 * Checks how documents behave in memory: how their classes are defined, how changes are tracked,
 * how a tree is validated and copied, and how news from elsewhere reaches it. The tests build
 * their documents by hand on the session of one shared town and call neither load nor save. Small
 * subclasses override a hook or `getLock` to watch or steer a single step. What a test leaves on
 * the session stays there for the next ones: the language, the spy on `addWarning`, a shop. A new
 * test can't count on a fresh session.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { turnEnded } from '../../common/turns'
import { cloudPart } from './cloudPart'
import { documentClass, registerDocuments } from './documentClass'
import { columnsOf, defineSchema } from './documentSchema'
import { openTown, Owner, Shop, Tag } from '../../test/support/town'
import type { Town } from '../../test/support/town'
import type { Validation, ValidationReason } from './saving/validation'

let town: Town
beforeAll(async () => {
  town = await openTown('SQLite')
})
afterAll(() => town.close())

test('a class whose property would hide a member of all documents is refused when it loads', () => {
  // Gives a function instead of a class, since `toThrow` can only catch what is thrown while it
  // calls that function itself.
  const define = (part: object) => () => documentClass(defineSchema({ name: 'Town.Bad', ...part }))
  expect(define({ memory: { save: { type: 'b' } } })).toThrow('"save"')
  expect(define({ collections: { parent: { of: 'Town.Tag' } } })).toThrow('"parent"')
  // The relation "Fk" is declared nowhere in this schema, so the derived property has nothing to
  // read from.
  expect(define({ derived: { Name: { relation: 'Fk', column: 'Name' } } })).toThrow('Fk')
})

test('rights that its schema would leave without effect are refused, too', () => {
  const Closed = documentClass(defineSchema({ name: 'Town.Closed' }))
  expect(() => cloudPart(Closed, { load: 'everybody' })).toThrow('Town.Closed is closed')
  // A part that only brings a hook grants nobody anything, so the closed class accepts it.
  expect(cloudPart(Closed, { onSave: () => undefined }).className).toBe('Town.Closed')
})

test('a new document has the defaults of its class, and else those of its table', () => {
  const table = {
    id: 't',
    name: 'Parcel',
    fields: [
      { id: 'a', name: 'Forks', datatype: 'i', notn: true, defval: 2 },
      { id: 'b', name: 'Bags', datatype: 'i', defval: 1 },
      { id: 'c', name: 'Note', datatype: 'vc' },
    ],
  } as const
  // The second argument goes before the table's `defval`: Bags gets 0 instead of 1. The zero also
  // shows that a falsy default isn't passed over.
  const properties = columnsOf(table, { Bags: 0 })
  const Parcel = documentClass(defineSchema({ name: 'Town.Parcel', properties }))
  const parcel = new Parcel(town.session)
  // The defaults come with this flag, not with the constructor.
  parcel.inserted = true
  expect([parcel.Forks, parcel.Bags, parcel.Note]).toEqual([2, 0, null])
})

describe('changes', () => {
  test('are remembered until they are taken back', () => {
    const shop = new Shop(town.session, { Code: 'a', Name: 'Da Gino' })
    expect([shop.updated, shop.Rating]).toEqual([false, null])
    shop.Name = 'Da Pia'
    shop.Rating = 4
    shop.Rating = null
    // The first value before a change is kept, not the latest. Rating went from unset to 4 to
    // null, and its entry stays `undefined`: an explicit null is not the same as never set.
    expect([...shop.originalValues!]).toEqual([
      ['Name', 'Da Gino'],
      ['Rating', undefined],
    ])
    shop.tags.insert({ Text: 'pizza' })
    // Takes back the children as well: the tag just inserted is gone afterwards.
    shop.restoreOriginal()
    expect([shop.Name, shop.isModified(), shop.tags.length]).toEqual(['Da Gino', false, 0])
  })

  test('reach the document and its parents once for each turn', async () => {
    const calls: string[] = []
    class Watched extends Shop {
      override onChange(): void {
        calls.push('shop')
        // What the hook changes itself doesn't call it again.
        this.Rating = (this.Rating ?? 0) + 1
      }
    }
    const shop = new Watched(town.session)
    const tag = shop.tags.add({ Text: 'a' })
    // Adding the tag is a change too. Its call has to be over before the list is emptied, or it
    // would be counted with those below.
    await turnEnded()
    calls.length = 0
    for (const text of ['b', 'c', 'd']) tag.Text = text
    expect(calls).toEqual([])
    await turnEnded()
    // Rating counts the runs of the hook: null became 1 in the first turn and 2 in this one, so
    // three new texts made one call.
    expect([calls, shop.Rating]).toEqual([['shop'], 2])
  })

  test('are refused while somebody else has the lock', () => {
    class Locked extends Owner {
      override getLock(): boolean {
        return false
      }
    }
    const owner = new Locked(town.session, { Code: 'a', Name: 'Gino' })
    // A refused change throws nothing. The setter leaves the old value, so only reading it back
    // shows the refusal.
    owner.Name = 'Pia'
    owner.deleted = true
    expect([owner.Name, owner.deleted, owner.updated]).toEqual(['Gino', false, false])
    class Held extends Shop {
      override getLock(): boolean {
        return false
      }
    }
    // The tag has no lock rule of its own; its parent refuses for it. Adding it is still possible,
    // only the later change is turned down.
    const tag = new Held(town.session).tags.add({ Text: 'a' })
    tag.Text = 'b'
    expect(tag.Text).toBe('a')
    // With this flag nobody is asked any more, so the parent's refusal no longer counts.
    tag.locked = true
    tag.Text = 'b'
    expect(tag.Text).toBe('b')
  })
})

describe('validation', () => {
  class Checked extends Shop {
    override onValidate(reason: ValidationReason, validation: Validation): void {
      if (this.Name === 'skip') validation.skip = true
      // Refuses only for a save, so a validation for "change" doesn't report the 6.
      if (reason === 'save' && this.Rating === 6) this.setError(new Error('Da 1 a 5'), 'Rating')
    }
  }

  test('finds what is missing and what the class refuses, in the whole tree', async () => {
    town.application.i18m.languages.set(
      'it',
      new Map([['x9jFFm+uQdjw1bQ2fNRh0A==', '@prop non può essere vuoto']]),
    )
    town.session.langCode = 'it'
    const shop = new Checked(town.session, { Code: 'a', Rating: 6 })
    const tag = shop.tags.add({ Text: 'pizza' })
    // Without options the reason is "save", or the hook would not have refused the Rating.
    expect(await shop.validate()).toBe(false)
    expect([...shop.columnsErrors]).toEqual([
      ['Name', 'Name non può essere vuoto'],
      ['Rating', 'Da 1 a 5'],
    ])
    Object.assign(shop, { Name: 'Da Gino', Rating: 5 })
    tag.Text = null
    // The order in the list matters: `validate` has to end before the errors are read. It fails
    // for the tag alone, and the shop itself keeps no error from the first run.
    expect([await shop.validate(), shop.hasErrors(), tag.getErrors()]).toEqual([
      false,
      false,
      ['Text non può essere vuoto'],
    ])
    tag.Text = 'pane'
    // The key of the parent is one that the child needs.
    expect([await shop.validate(), tag.Shop, shop.getDocErrors()]).toEqual([true, 'a', ''])
  })

  test('leaves in the trace what was wrong when it was saved, and nothing of what somebody still types', async () => {
    const record = vi.spyOn(town.session.dttobj, 'addWarning')
    const shop = new Checked(town.session, { Code: 'a', Name: 'gad@', Rating: 6 })
    // Stands for the error that a view sets while a text is being typed. It makes both validations
    // below fail.
    shop.setError('“gad@” is incomplete: a part is missing after “@”', 'Name')
    expect(await shop.validate({ reason: 'change', property: 'Name' })).toBe(false)
    expect(await shop.validate()).toBe(false)
    // One entry for two validations: the one for "change" wrote none.
    expect(record.mock.calls.map(([, text]) => text)).toEqual([expect.stringContaining('Rating: Da 1 a 5')])
  })

  test('tells in the trace that a key alone moves no child to another parent', async () => {
    // Spying again on the same method gives the same spy with its earlier calls, so they are
    // cleared first.
    const record = vi.spyOn(town.session.dttobj, 'addWarning').mockClear()
    const shop = new Shop(town.session, { Code: 'a', Name: 'Da Gino' })
    const tag = shop.tags.add({ Number: 1, Shop: 'a', Text: 'pizza' })
    // From here the tag counts as stored under shop "a", which makes the new key below a change
    // and not a first value.
    shop.setOriginal()
    tag.Shop = 'b'
    // Validation succeeds, but the tag gets its parent's key back: "b" becomes "a" again.
    expect([await shop.validate(), tag.Shop]).toEqual([true, 'a'])
    expect(record.mock.calls).toEqual([['', expect.stringContaining('"tags.add" of the other parent')]])
  })

  test('needs no number that the database will give, nor a key made of it', async () => {
    const numbered = defineSchema({
      name: 'Town.Numbered',
      model: 'Town',
      table: 'Numbered',
      properties: { Id: { type: 'ai', key: true, required: true } },
      collections: { tags: { of: 'Town.Tag', keys: { Shop: 'Id' } } },
    })
    const parent = new (documentClass(numbered))(town.session)
    parent.tags.add({ Text: 'pizza' })
    // Both the parent's Id and the tag's Shop are still empty here. Neither counts as missing,
    // because the second is taken from the first.
    expect(await parent.validate()).toBe(true)
  })
})

test('a copy is a new document with keys of its own', () => {
  const shop = new Shop(town.session, { Code: 'a', Name: 'Da Gino', Opened: new Date(0) })
  shop.tags.add({ Number: 1, Text: 'pizza' })
  shop.setOriginal()
  const copy = shop.duplicate()
  // The new Code has 36 characters instead of "a". Dates are compared by identity: the copy has a
  // Date of its own, so changing one in place leaves the other alone.
  expect([copy.Name, copy.inserted, copy.Code?.length, copy.Opened === shop.Opened]).toEqual([
    'Da Gino',
    true,
    36,
    false,
  ])
  expect([copy.tags.rows[0]?.Shop, copy.tags.rows[0]?.inserted, shop.isModified()]).toEqual([
    copy.Code,
    true,
    false,
  ])
})

test('a copy has the children that are there, and those that its class adds to new documents', () => {
  class Labelled extends Shop {
    override onInserting(): void {
      this.tags.insert({ Text: 'new' }, { index: 0 })
    }
  }
  const shop = new Labelled(town.session, { Code: 'a' })
  // `Number` is the loop's own variable here and hides the global one.
  for (const Number of [1, 2]) shop.tags.add({ Number, Text: `${Number}` })
  shop.setOriginal()
  // The page before hasn't been loaded yet.
  shop.tags.rows.unshift(undefined)
  const copy = shop.duplicate()
  // The empty place is skipped, so three tags remain. The hook inserts at index 0, which puts
  // "new" before the copied ones, and it gets the copy's Code like them.
  expect(Array.from(copy.tags, ({ Text, Shop, inserted }) => [Text, Shop === copy.Code, inserted])).toEqual(
    ['new', '1', '2'].map((text) => [text, true, true]),
  )
})

test('a copy has new keys also where no length is declared, but its parent’s where that gives them', () => {
  const id = { type: 'id', key: true } as const
  const label = defineSchema({
    name: 'Town.Label',
    properties: { Stall: id, Text: { type: 'vc', key: true } },
  })
  const stall = defineSchema({
    name: 'Town.Stall',
    properties: { Code: id },
    collections: { labels: { of: 'Town.Label', keys: { Stall: 'Code' } } },
  })
  // The stall names its children's class only by text, so that class has to be registered before
  // the collection is used. The stall's own class is constructed directly and needs no entry.
  registerDocuments(town.application, [documentClass(label)])
  const copied = new (documentClass(stall))(town.session, { Code: 'a' })
  copied.getColl('labels').add({ Stall: 'a', Text: 'x' })
  const copy = copied.duplicate()
  const key = copy.getColumn('Code')
  // Both properties of the label are keys, but only Stall changes, following the copied parent.
  // Text stays "x".
  expect([key === 'a', [...copy.getColl('labels')].map((each) => each.getPKs())]).toEqual([
    false,
    [[key, 'x']],
  ])
})

test('a document that was changed elsewhere brings its copies up to date', () => {
  const shop = new Shop(town.session, { Code: 'a', Name: 'Da Gino' })
  shop.tags.add({ Number: 1, Text: 'pizza' })
  shop.tags.add({ Number: 2, Text: 'pane' })
  shop.setOriginal()
  // Hangs the shop on the session under a name that its type doesn't declare, so that the session
  // can pass the news on to it.
  Reflect.set(town.session, 'shop', shop)
  // A separate object that shares only the Number with the shop's first tag, as a copy from
  // elsewhere would.
  const changed = new Tag(town.session, { Number: 1, Text: 'pizza' })
  changed.Text = 'panini'
  town.session.handleDocUpdate(changed)
  // The new text arrives without counting as a change of the shop, so there is nothing to save
  // because of it.
  expect([shop.tags.rows[0]?.Text, shop.isModified()]).toEqual(['panini', false])
  changed.deleted = true
  town.session.handleDocUpdate(changed)
  // News of a deletion takes the matching tag out of the list and leaves number 2.
  expect([...shop.tags].map(({ Text }) => Text)).toEqual(['pane'])
})
