// The popups of a course: what its next step is, and whether the app that somebody has built for it is right. The window that
// has opened this one gives the texts and hears the outcome.

import { getURLParam } from './address'

export interface CourseParameters {
  appTitle?: string
  previewTitle?: string
  /** Markup, as are the buttons. */
  previewText?: string
  buttonTitle?: string
  verificationOk?: string
  verificationOkSubtitle?: string
  verificationKO?: string
  backbutton?: string
  /** Begins without the first popup. */
  skipMessage?: boolean
}

type Popup = 'start' | 'ok' | 'ko'

export class Course {
  private parameters: CourseParameters | undefined

  start(parameters: CourseParameters): void {
    this.parameters = parameters
    for (const id of ['app-title', 'app-title-ok', 'app-title-ko']) setText(id, parameters.appTitle)
    setText('preview-title', parameters.previewTitle)
    part('text').innerHTML = parameters.previewText ?? ''
    setText('ok-title', parameters.verificationOk)
    setText('ok-message', parameters.verificationOkSubtitle)
    setText('ko-title', parameters.verificationKO)
    const buttons = {
      start: parameters.buttonTitle,
      ok: parameters.backbutton,
      ko: parameters.backbutton,
    }
    for (const [popup, markup] of Object.entries(buttons)) part(`${popup}-button`).innerHTML = markup ?? ''
    part('start-button').onclick = () => show(undefined)
    if (!parameters.skipMessage) show('start')
  }

  /** The app's application side has checked the step. */
  verify(result: 'ok' | 'ko', message = ''): void {
    if (getURLParam('course') !== 'play') return
    if (!this.parameters) {
      window.top?.close()
      return
    }
    if (result === 'ko') setText('ko-message', message)
    show(result)
    part(`${result}-button`).onclick = () => {
      const opener = (window.opener ?? window.top?.opener) as Window | null | undefined
      opener?.postMessage({ type: 'verify-preview', result }, '*')
      window.top?.close()
    }
  }
}

function show(popup: Popup | undefined): void {
  document.getElementById('course-preview')!.classList.toggle('visible', popup !== undefined)
  for (const name of ['start', 'ok', 'ko'] as const)
    part(`${name}-popup`).classList.toggle('visible', name === popup)
}

function part(name: string): HTMLElement {
  return document.getElementById(`course-preview-${name}`)!
}

function setText(name: string, text = ''): void {
  part(name).textContent = text
}
