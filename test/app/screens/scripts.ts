// Needs three scripts before it shows: one that comes late, one that isn't there and one that never says it is ready.

import type { ScreenDesign } from '../../../server/view/screen'
import { screen } from '../../../server/view/screen'

const design = {
  name: 'Scripts',
  req: {
    'scripts/slow.js': { type: 'jc', name: 'slow' },
    'scripts/missing.js': { type: 'jc', name: 'missing' },
    'scripts/silent.js?callback=Client.callback': { type: 'jc', name: 'silent' },
  },
  elements: [
    {
      name: 'card',
      class: 'Container',
      tag: 'section',
      className: 'card',
      children: [
        { name: 'heading', class: 'Container', tag: 'h1', '&innerText': { t: 'Eccoci lo stesso' } },
        {
          name: 'text',
          class: 'Container',
          tag: 'p',
          '&innerText': {
            t: 'Questa pagina ha chiesto tre script: uno lento, uno che manca e uno che non risponde mai.',
          },
        },
      ],
    },
  ],
} as const satisfies ScreenDesign

export class Scripts extends screen(design) {}
