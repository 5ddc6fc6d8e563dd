// The page that each group of widgets stands on.

import { content, header, page, title, toolbar } from '../../server/runtime'
import type { Design } from '../../server/runtime'

export function samplePage(name: string, samples: Readonly<Record<string, Design>>) {
  return page({
    children: {
      header: header({ children: { bar: toolbar({ children: { title: title({ text: name }) } }) } }),
      samples: content({ padding: 'padding', children: samples }),
    },
  })
}
