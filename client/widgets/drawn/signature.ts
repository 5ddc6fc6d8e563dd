// A pad that the user signs on, with a finger or the mouse.

import { drawnWidgets } from '../../../common/widgets/drawn'
import type { SignatureFormat } from '../../../common/widgets/drawn'
import { base64FileDecode } from '../../browser/dataUri'
import { uploadFiles } from '../base/upload'
import { wrappedWidget } from '../kit/wrappedWidget'
import type { Pad, PadSettings } from './padLibrary'

/**
 * The formats besides PNG, which typeOf takes for whatever isn't listed here.
 */
const TYPES: ReadonlyMap<unknown, string> = new Map([
  ['jpeg', 'image/jpeg'],
  ['svg', 'image/svg+xml'],
])

export const SignaturePad = wrappedWidget<typeof drawnWidgets.SignaturePad, Pad, PadSettings>(
  drawnWidgets.SignaturePad,
  {
    async load() {
      const { Pad } = await import('./padLibrary')
      return (node, settings, element) => new Pad(node, settings, element)
    },
    destroy: (pad) => pad.destroy(),
    // The pad takes each change in place, so its strokes survive.
    live: (pad, changes) => pad.change(changes),
    resize: (pad) => pad.resize(),
    settings: {
      dotSize: (dotSize) => ({ dotSize }),
      minWidth: (minWidth) => ({ minWidth }),
      maxWidth: (maxWidth) => ({ maxWidth }),
      velocityFilterWeight: (velocityFilterWeight) => ({ velocityFilterWeight }),
      // An empty colour is left out, so the pad keeps the one it has.
      backgroundColor: (backgroundColor) => (backgroundColor ? { backgroundColor } : {}),
      penColor: (penColor) => (penColor ? { penColor } : {}),
    },
    events: { onBegin: 'onBegin', onEnd: 'onEnd' },
    notice: () => undefined,
    methods: {
      clear: (pad) => pad.clear(),
      isEmpty: (pad) => pad.isEmpty(),
      toDataUrl: (pad, format) => pad.picture(typeOf(format)),
      // Makes a file of the drawing and uploads it under the id of this element. It returns before
      // the upload is over, and a failure only reaches the console.
      uploadSignature(pad, format) {
        const type = typeOf(format)
        // The ending follows the type that was really drawn: jpeg gives signature.jpeg, while a
        // missing or unlisted format is drawn as PNG and gives signature.png.
        const name = `signature.${type === 'image/png' ? 'png' : format}`
        const { client, id } = pad.element
        const file = new File([base64FileDecode(pad.picture(type))], name, { type })
        uploadFiles(client, { msgType: 'signature-pad', objId: id }, [file]).catch((error: unknown) =>
          console.error('The signature did not arrive:', error),
        )
      },
    },
  },
)

/**
 * The type to draw and the type of the file both come from here, so they agree.
 */
const typeOf = (format?: SignatureFormat): string => TYPES.get(format) ?? 'image/png'
