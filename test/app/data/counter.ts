// What lies on the shop's counter, for everybody who looks at it.

import { defineSchema, documentClass, onCloud } from '../../../runtime'
import type { File } from '../../../runtime'

export class CounterSheets extends documentClass(
  defineSchema({ name: 'Bottega.CounterSheets', remoteMethods: {} }),
  {
    /** The sheets by their names, each as JSON. */
    read: onCloud<[], Record<string, string>>(),
    write: onCloud<[title: string, rows: string], boolean>(),
    /** Keeps a picture, and gives its address on the server. */
    keep: onCloud<[picture: File], string>(),
  },
) {}
