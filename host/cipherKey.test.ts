/*
 * Follows one database from having no table for the proof, through its first key and a wrong one,
 * to a change of key.
 */
import pg from 'pg'
import { expect, onTestFinished, test } from 'vitest'
import { createTestDatabase } from '../test/support/postgres'
import { checkKey, KEY_TABLE, mustBeSameKey } from './cipherKey'

test('a server with another key than before ends at its start, and says how to change the key', async () => {
  const database = await createTestDatabase()
  const client = new pg.Client(database.url)
  await client.connect()
  onTestFinished(async () => {
    await client.end()
    await database.drop()
  })
  // Passes without storing anything, since the table doesn't exist yet.
  await checkKey(database.url, 'first')
  await client.query(`create schema host; create table ${KEY_TABLE} (proof text not null)`)
  await mustBeSameKey(client, 'first')
  await checkKey(database.url, 'first')
  await expect(checkKey(database.url, 'second')).rejects.toThrow(/CIPHER_KEY .* empty the table/)
  // With the row gone the next key stores its own proof, and from then on 'first' is refused.
  await client.query(`delete from ${KEY_TABLE}`)
  await mustBeSameKey(client, 'second')
  await expect(mustBeSameKey(client, 'first')).rejects.toThrow('CIPHER_KEY')
})
