// What the cloud can do besides data, one operation for each button of the screen "Services".

import { defineSchema, documentClass, onCloud } from '../../../runtime'
import type { File } from '../../../runtime'

/** `address`: a file or page to open. */
export interface Result {
  readonly text: string
  readonly address?: string
  readonly picture?: string
}

const service = () => onCloud<[], Result>()

export class CloudServices extends documentClass(
  defineSchema({ name: 'Bottega.CloudServices', remoteMethods: {} }),
  {
    receipt: service(),
    photo: service(),
    code: service(),
    message: service(),
    /** Asks for the consent of whoever presses the button. `fill` goes on when he comes back. */
    document: service(),
    fill: onCloud<[code: string, state: string], Result>(),
    mail: service(),
    stock: service(),
    diary: service(),
    /** The number of bytes of a file that the cloud has received. */
    weigh: onCloud<[file: File], number>(),
  },
) {}
