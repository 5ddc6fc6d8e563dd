// The page that each group of widgets stands on.

import { content, header, page, title, toolbar } from '../../runtime'
import type { Designs } from '../../runtime'

export function samplePage<const C extends Designs>(name: string, samples: C) {
  return page({
    children: {
      header: header({ children: { bar: toolbar({ children: { title: title({ text: name }) } }) } }),
      samples: content({ padding: 'padding', children: samples }),
    },
  })
}
