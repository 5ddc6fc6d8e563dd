// The keyboard on the screen, and the clipboard.

import { plainText } from '../../../../../common/texts'
import type { PluginRequest } from '../pluginRequest'

const TYPING_AIDS = { autocomplete: 'off', autocorrect: 'off', autocapitalize: 'off', spellcheck: 'false' }

export class Keyboard {
  hide(): void {
    focused()?.blur()
  }

  hideViewAccessoryBar(): void {
    for (const [name, value] of Object.entries(TYPING_AIDS)) focused()?.setAttribute(name, value)
  }

  async copy({ params }: PluginRequest): Promise<void> {
    const text = plainText(params.text)
    try {
      await navigator.clipboard.writeText(text)
    } catch {
      // Browsers give pages without encryption no access to the clipboard.
      copyByCommand(text)
    }
  }

  async paste(request: PluginRequest): Promise<void> {
    // The type library assumes that every page has a clipboard.
    const clipboard = navigator.clipboard as Clipboard | undefined
    if (clipboard) request.setResult(await clipboard.readText())
    else request.setError('Cannot paste')
  }
}

function copyByCommand(text: string): void {
  const before = focused()
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  field.style.cssText = 'position: absolute; left: -100%; opacity: 0'
  document.body.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  before?.focus()
  // The app hears nothing of it, and tells the user that he can paste the text. So he gets it here.
  if (!isCopied) prompt('Copia questo testo:', text)
}

function focused(): HTMLElement | null {
  return document.activeElement instanceof HTMLElement ? document.activeElement : null
}
