// Reads the options of an item. They are records with several possible names for each field, for example entries of a
// value list.

import { plainText } from '../../../common/texts'
import { COLOURS } from '../../../common/widgetTable'
import { givenRecords } from '../kit/givenRecord'

export interface SwipeOption {
  icon: string
  label: string
  code: unknown
  /** Class words, CSS text, or styles by their names. */
  style: unknown
  /** A full slide takes it. So does one whose style has the word "default". */
  isDefault?: boolean
}

const SPELLINGS = {
  icon: ['src', 'img', 'icon'],
  label: ['n', 'name', 'label'],
  code: ['v', 'code', 'cmd'],
  style: ['s', 'style', 'class', 'cls', 'className'],
} as const

export function readOptions(given: unknown): SwipeOption[] {
  return givenRecords(given).map(readOption)
}

function readOption(record: Record<string, unknown>): SwipeOption {
  const read = (role: keyof typeof SPELLINGS): unknown => {
    const name = SPELLINGS[role].find((spelling) => record[spelling] !== undefined)
    return name && record[name]
  }
  return {
    icon: plainText(read('icon') ?? ''),
    label: plainText(read('label') ?? ''),
    code: read('code'),
    style: read('style'),
  }
}

/** Any other text is the name of an icon. */
export const PICTURE = /^(svg|cls|ion):|[./]/

/** The name of an option's icon, without its "ion:". A picture has none. */
export function iconNameOf({ icon }: SwipeOption): string {
  const name = icon.replace(/^ion:/, '')
  return PICTURE.test(name) ? '' : name
}

/** The class words of an option's button. */
export function wordsOf({ style }: SwipeOption): string[] {
  if (typeof style !== 'string' || style.includes(':')) return []
  return style
    .split(/\s+/)
    .filter((word) => word !== '')
    .map((word) => {
      if (word === 'default') return 'button-expandable'
      return COLOURS.some((colour) => colour === word) ? `button-${word}` : word
    })
}
