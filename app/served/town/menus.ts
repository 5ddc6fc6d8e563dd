// Reads the products of the shops from text files in `menus/`, and the options from `options.txt`. A line that begins
// with "#" is a heading. Semicolons separate fields.

import { readFileSync } from 'node:fs'
import { both } from './texts'
import type { Text } from './texts'

export interface Section {
  name: Text
  /** A category icon of the app. */
  icon: string
  products: Product[]
}

export interface Product {
  name: Text
  /** 0 where the options make the price. */
  price: number
  icon: string
  description: Text
  /** `vlTipoAssemblato` for a product with options, and the groups of options that it has. */
  kind: 'V' | 'F' | 'P' | 'M' | null
  options: string[]
  /** Customers ask for the product in a chat. */
  isEnquiry: boolean
  /** The product has a price list, and customers write what they need. */
  hasLeaflet: boolean
}

export interface OptionGroup {
  name: Text
  isRequired: boolean
  /** An option can be taken several times. */
  isCounted: boolean
  options: { name: Text; price: number; isFixed: boolean }[]
}

export function readMenu(name: string): Section[] {
  return readBlocks(`menus/${name}.txt`).map(([[heading = '', icon = ''] = [], ...lines]) => ({
    name: both(heading),
    icon: `icons8-${icon}`,
    products: lines.map(readProduct),
  }))
}

/** The options by the names that menus use. */
export function readOptions(): Map<string, OptionGroup> {
  return new Map(
    readBlocks('options.txt').map(([[heading = '', ...marks] = [], ...lines]) => {
      const [key = '', name = ''] = heading.split(': ')
      const group: OptionGroup = {
        name: both(name),
        isRequired: marks.includes('required'),
        isCounted: marks.includes('counted'),
        options: lines.map(([option = '', price = '', mark]) => ({
          name: both(option),
          price: readPrice(price),
          isFixed: mark === 'fixed',
        })),
      }
      return [key, group]
    }),
  )
}

function readProduct([name = '', price = '', icon = '', description = '', marks = '']: string[]): Product {
  const [, kind, options = ''] = /^([VFPM]) (.+)$/.exec(marks) ?? []
  return {
    name: both(name),
    price: readPrice(price),
    icon,
    description: both(description),
    kind: (kind as Product['kind'] | undefined) ?? null,
    options: options.split(', ').filter(Boolean),
    isEnquiry: marks === 'W',
    hasLeaflet: marks === 'pdf',
  }
}

/** Each heading with the lines below it, divided into fields. */
function readBlocks(file: string): string[][][] {
  const text = readFileSync(new URL(file, import.meta.url), 'utf8')
  return text
    .split(/^# /m)
    .slice(1)
    .map((block) =>
      block
        .trim()
        .split('\n')
        .map((line) => line.split('; ')),
    )
}

function readPrice(text: string): number {
  return Number(text.replace(',', '.'))
}
