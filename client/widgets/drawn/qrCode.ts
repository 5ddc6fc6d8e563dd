/*
 * Shows a text as a QR code, with the same text in its label for screen readers. The settings turn
 * the properties of the widget into CodeSettings, which the function from load hands to drawCode.
 * What stands for the widget afterwards is merely a function that empties its node, and destroy
 * calls it.
 */
import { plainText } from '../../../common/texts'
import { drawnWidgets } from '../../../common/widgets/drawn'
import { wrappedWidget } from '../kit/wrappedWidget'

export interface CodeSettings {
  text?: string
  width?: number
  height?: number
  dark?: string
  light?: string
  level?: 'L' | 'M' | 'Q' | 'H'
}

/** By the numbers that the codes write for them. */
const LEVELS = ['M', 'L', 'H', 'Q'] as const

/** A column of numbers gives numbers. */
const readText = (text: unknown): CodeSettings => ({ text: plainText(text ?? '') })

export const QRCode = wrappedWidget<typeof drawnWidgets.QRCode, () => void, CodeSettings>(
  drawnWidgets.QRCode,
  {
    async load() {
      const { drawCode } = await import('./codeLibrary')
      return (node, settings, element) => {
        element.domObj.ariaLabel = `Codice QR: ${settings.text ?? ''}`
        node.replaceChildren(drawCode(settings))
        return () => node.replaceChildren()
      }
    },
    destroy: (remove) => remove(),
    live: {},
    settings: {
      text: readText,
      innerText: readText,
      width: (width) => ({ width }),
      height: (height) => ({ height }),
      colorDark: (dark) => ({ dark }),
      colorLight: (light) => ({ light }),
      // The number is a place in LEVELS: 0 gives M, 2 gives H.
      correctLevel: (level) => ({ level: LEVELS[level] }),
    },
    methods: {},
  },
)
