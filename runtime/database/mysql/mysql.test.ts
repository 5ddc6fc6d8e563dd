import { expect, onTestFinished, test } from 'vitest'
import { stores } from '../../../test/support/databases'

test('the message of a failed statement quotes no value', async () => {
  const store = await stores.MySQL()
  onTestFinished(() => store.close())
  const database = store.open({ id: 'm', name: 'Shop', type: 'Shop', cs: true, tables: [] })
  await database.executeSQL('create table person (mail varchar(40) primary key, age int)', false)
  const insert = 'insert into person values (?, ?)'
  await database.executeSQL(insert, false, ["o'hara@secret", 7])
  await expect(database.executeSQL(insert, false, ["o'hara@secret", 7])).rejects.toMatchObject({
    code: 'ER_DUP_ENTRY',
    message: "Duplicate entry '?'",
  })
  const typed = database.executeSQL(`insert into person values ('x', 'secret')`, false)
  await expect(typed).rejects.toThrow(/^Incorrect integer value: '\?' for column .*age/)
  await expect(database.executeSQL('select name from person', true)).rejects.toThrow("'name'")
})
