// Questions of the apps to the user. All apps share one queue, so that only one question is open at a time.

export interface Question {
  message: string
  title?: string
  buttons: readonly string[]
  /** The text that a field of the question begins with. Without it there is no field. */
  text?: string
}

export interface Answer {
  /** From 1 on; 0 when the user has gone back. */
  button: number
  text: string
}

export class Dialogs {
  private last: Promise<unknown> = Promise.resolve()
  private open: HTMLDialogElement | undefined

  ask(question: Question): Promise<Answer> {
    const answer = this.last.then(() => this.show(question))
    this.last = answer
    return answer
  }

  /** The phone's back button. Gives whether there was a question. */
  dismiss(): boolean {
    this.open?.close()
    return this.open !== undefined
  }

  private show({ message, title, buttons, text }: Question): Promise<Answer> {
    const dialog = document.createElement('dialog')
    this.open = dialog
    dialog.className = 'question'
    const form = document.createElement('form')
    form.method = 'dialog'
    const field = document.createElement('input')
    field.value = text ?? ''
    field.setAttribute('aria-label', title || message)
    const choices = document.createElement('menu')
    // The last one stands out, and Enter presses it: the first button, which agrees.
    for (const [index, label] of [...buttons.entries()].toReversed()) {
      const button = document.createElement('button')
      button.value = String(index + 1)
      button.textContent = label
      choices.append(button)
    }
    if (title) form.append(textOf('h2', title))
    form.append(textOf('p', message), ...(text === undefined ? [] : [field]), choices)
    dialog.append(form)
    document.body.append(dialog)
    dialog.showModal()
    ;(text === undefined ? (choices.lastElementChild as HTMLElement) : field).focus()
    field.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter') return
      event.preventDefault()
      dialog.close('1')
    })
    return new Promise((resolve) =>
      dialog.addEventListener('close', () => {
        this.open = undefined
        dialog.remove()
        resolve({ button: Number(dialog.returnValue) || 0, text: field.value })
      }),
    )
  }
}

function textOf(name: string, text: string): HTMLElement {
  const element = document.createElement(name)
  element.textContent = text
  return element
}
