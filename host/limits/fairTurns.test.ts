/*
 * Checks the order in which FairTurns serves the lines of several networks.
 */
import { expect, test } from 'vitest'
import { FairTurns } from './fairTurns'

test('whoever asks for masses waits alone, and nobody waits for those who have gone', async () => {
  const turns = new FairTurns((goOn) => setTimeout(goOn, 1))
  const order: string[] = []
  const ask = (address: string, isWanted = true): void => {
    turns
      .take(address, () => isWanted)
      .then(
        () => order.push(address),
        () => undefined,
      )
  }
  for (let i = 0; i < 4; i++) ask('10.0.0.6')
  for (let i = 0; i < 4; i++) ask('10.0.0.5', false)
  for (const address of ['2001:db8::1', '2001:db8:0:7::2', '10.0.0.7']) ask(address)
  const expected = ['6', '6', '::1', '7', '6', '::2', '6']
  await expect.poll(() => order.map((address) => /::.$|.$/.exec(address)![0])).toEqual(expected)
})
