// The design of a labelled field.

import { box, plainInput } from '../../../runtime'
import type { InputProperties } from '../../../runtime'

export function field(label: string, properties: InputProperties) {
  return box({
    tag: 'label',
    className: `field ${properties.type ?? 'text'}`,
    children: { caption: box({ tag: 'span', text: label }), input: plainInput(properties) },
  })
}
