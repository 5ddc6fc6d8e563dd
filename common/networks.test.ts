/*
 * Checks that IPv4 addresses lose prefix and port, while IPv6 ones shrink to their /64 line or /48
 * block.
 */
import { expect, test } from 'vitest'
import { blockOf, networkOf } from './networks'

// In the bracketed row, two groups before the `::` and five after it leave one zero to fill in:
// 2001:db8:0:2.
test.each([
  ['203.0.113.7', '203.0.113.7'],
  ['::ffff:203.0.113.7', '203.0.113.7'],
  ['203.0.113.7:51200', '203.0.113.7'],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2::/64'],
  ['2001:DB8:1:2::1', '2001:db8:1:2::/64'],
  ['[2001:db8::0002:9:9:9:9]:443', '2001:db8:0:2::/64'],
  ['::1', '0:0:0:0::/64'],
  ['', ''],
])('%s belongs to %s', (address, network) => {
  expect(networkOf(address)).toBe(network)
})

test('networks that may have one owner form a block', () => {
  const blocks = ['2001:db8:1:2::1', '2001:db8:1:ffff::1', '2001:db8:2::1', '203.0.113.7'].map(blockOf)
  expect(blocks).toEqual(['2001:db8:1::/48', '2001:db8:1::/48', '2001:db8:2::/48', '203.0.113.7'])
})
