// The design of a labelled field.

import type { Input } from '../../../server/view/widgets'

type InputProperties = Partial<Omit<Input, 'style'>> & { readonly style?: Readonly<Record<string, string>> }

export function field<const Name extends string, const Properties extends InputProperties>(
  name: Name,
  label: string,
  properties: Properties,
) {
  return {
    name,
    class: 'Container',
    tag: 'label',
    className: `field ${properties.type ?? 'text'}`,
    children: [
      { name: 'caption', class: 'Container', tag: 'span', '&innerText': { t: label } },
      { name: 'input', class: 'Input', ...properties },
    ],
  } as const
}
