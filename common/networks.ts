// Tells whose network an address belongs to. What strangers may do is limited by network: in IPv6 everybody has more
// addresses than anyone could count.

const IPV4 = /^(?:::ffff:)?(\d+\.\d+\.\d+\.\d+)(?::\d+)?$/i
/** Of the eight groups of an IPv6 address, the first ones name the connection of a house. */
const GROUPS_OF_LINE = 4

/** Balancers may write the port behind the address. */
export function networkOf(address: string): string {
  const [, ipv4] = IPV4.exec(address) ?? []
  if (ipv4 || !address.includes(':')) return ipv4 ?? address
  const [start = '', end] = address
    .replace(/^\[|\].*$/g, '')
    .toLowerCase()
    .split('::')
  const groups = (text: string): string[] => text.split(':').filter(Boolean)
  const [first, last] = [groups(start), groups(end ?? '')]
  const all = [...first, ...Array<string>(Math.max(0, 8 - first.length - last.length)).fill('0'), ...last]
  return `${all
    .slice(0, GROUPS_OF_LINE)
    .map((group) => group.replace(/^0+(?=.)/, ''))
    .join(':')}::/64`
}

/**
 * The networks that may have the same owner. Providers give homes and servers hundreds of them in IPv6, and thousands to
 * whoever asks.
 */
export function blockOf(address: string): string {
  return networkOf(address).replace(/:\w+::\/64$/, '::/48')
}

/** Whether the address is that of this machine itself. */
export function isOwnMachine(address: string): boolean {
  return address === '::1' || networkOf(address).startsWith('127.')
}
