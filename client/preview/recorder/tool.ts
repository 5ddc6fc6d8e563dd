// Records what somebody does in the app, and does it again. A test does so with all recorded walks.

import { makeButton } from '../panel/button'
import type { Tool } from '../panel/panel'
import type { Preview } from '../preview'
import { startFresh } from './freshStart'
import { Playback } from './playback'
import { Recorder } from './recorder'
import { FAVOURITES, TagMode } from './tagMode'
import { describeStep } from './walk'
import type { Step, Walk } from './walk'

/**
 * Runs recording, pausing, saving and replaying of walks from one row of controls, which each
 * stage replaces with its own buttons. A press goes through run, so a failure ends as a toast. The
 * recorder field is set from the start of a recording to its stop, and tagMode only while it
 * pauses; the callback for a freshly started app reads both to know what to attach to the new
 * client. Saved walks go to the server as JSON and come back as replay buttons. The open method
 * must come first, as the others need its preview.
 */
const ADDRESS = '/dev/walks'
const LONGEST = 150

export class RecorderTool implements Tool {
  readonly title = 'Recorded walks'
  private preview!: Preview
  private recorder: Recorder | undefined
  /** While the recording pauses. */
  private tagMode: TagMode | undefined
  /**
   * A copy, because TagMode reorders the list in place. It outlives a single pause: after
   * "content" is checked the order is content, innerText, innerHTML, so the next pause preselects
   * "content" where an element has it.
   */
  private readonly favourites = [...FAVOURITES]
  private readonly controls = document.createElement('div')
  private readonly steps = document.createElement('ol')
  private readonly saved = document.createElement('div')

  open(place: HTMLElement, preview: Preview): void {
    this.preview = preview
    this.controls.className = this.saved.className = 'controls'
    this.steps.className = 'steps'
    place.append(this.controls, this.steps, this.saved)
    this.offerRecording()
    // The app may load itself again while somebody records.
    preview.frame.whenStarted((client) => {
      if (!this.recorder) return
      // The tag mode holds its listeners and style in the page that was there before, so pausing
      // again ends it and builds one on the new client. Without a pause the same recorder goes on
      // listening, and its steps stay.
      if (this.tagMode) this.pause(this.recorder)
      else this.recorder.listen(client)
    })
    this.run(() => this.listSaved())
    window.addEventListener('beforeunload', (event) => {
      if (this.recorder) event.preventDefault()
    })
  }

  private offerRecording(): void {
    this.controls.replaceChildren(this.button('Record', () => this.record()))
  }

  private async record(): Promise<void> {
    const { frame, panel } = this.preview
    panel.chooseNamed('Use')
    this.steps.replaceChildren()
    this.controls.replaceChildren('The app starts anew…')
    try {
      // No recorder is set during the wait, so the callback in open ignores this start and goOn
      // attaches the recorder afterwards. A failure brings the Record button back before the error
      // goes on to run.
      await startFresh(frame)
    } catch (error) {
      this.offerRecording()
      throw error
    }
    const recorder = new Recorder((steps) => this.show(steps))
    this.recorder = recorder
    this.goOn(recorder)
  }

  private goOn(recorder: Recorder): void {
    this.endPause()
    const { client } = this.preview.frame
    // Without a client the recorder stays set and tagMode is empty, so the callback in open
    // attaches it once the app has started.
    if (client) recorder.listen(client)
    this.controls.replaceChildren(
      this.button('Pause', () => this.pause(recorder)),
      this.button('Stop', () => this.stop(recorder)),
    )
  }

  /** Meanwhile its maker says what must stay the same. */
  private pause(recorder: Recorder): void {
    const { frame, session, toasts } = this.preview
    recorder.pause()
    this.endPause()
    if (!frame.client) return
    session.begin(frame.client)
    const tagMode = new TagMode(frame.client, session, recorder, this.favourites, (error) =>
      toasts.notifyError(String(error)),
    )
    this.tagMode = tagMode
    this.controls.replaceChildren(
      this.button('Go on', () => this.goOn(recorder)),
      this.button('Stop', () => this.stop(recorder)),
      tagMode.node,
    )
  }

  private endPause(): void {
    this.tagMode?.end()
    this.tagMode = undefined
  }

  private stop(recorder: Recorder): void {
    this.endPause()
    // From here on, leaving the page raises no question and a newly started app is no longer
    // listened to.
    this.recorder = undefined
    this.offerSaving(recorder.end(this.preview.frame.client))
  }

  private offerSaving(steps: readonly Step[]): void {
    const description = document.createElement('input')
    description.maxLength = LONGEST
    description.placeholder = 'What is this walk for?'
    this.controls.replaceChildren(
      description,
      this.button('Save', async () => {
        const walk: Walk = { description: description.value || 'Walk', steps }
        const answer = await fetch(ADDRESS, { method: 'POST', body: JSON.stringify(walk) })
        // Thrown before the controls change, so the description and the Save button stay for
        // another try, and the server's text shows as a toast.
        if (!answer.ok) throw new Error(await answer.text())
        this.offerRecording()
        await this.listSaved()
      }),
      this.button('Delete', () => {
        this.steps.replaceChildren()
        this.offerRecording()
      }),
    )
  }

  private async listSaved(): Promise<void> {
    const walks = (await (await fetch(ADDRESS)).json()) as Walk[]
    this.saved.replaceChildren(
      ...walks.map((walk) => this.button(`Replay: ${walk.description}`, () => this.replay(walk))),
    )
  }

  private async replay(walk: Walk): Promise<void> {
    this.preview.panel.chooseNamed('Use')
    this.show(walk.steps)
    const playback = new Playback(walk, this.preview)
    this.controls.replaceChildren(playback.controls)
    await playback.run((done) => {
      for (const [index, node] of [...this.steps.children].entries())
        node.classList.toggle('done', index < done)
      this.steps.children[done]?.scrollIntoView({ block: 'nearest' })
    })
    this.controls.append(this.button('Close', () => this.offerRecording()))
  }

  private show(steps: readonly Step[]): void {
    const lines = steps.map((step) => {
      const line = document.createElement('li')
      line.textContent = describeStep(step)
      return line
    })
    this.steps.replaceChildren(...lines)
    lines.at(-1)?.scrollIntoView({ block: 'nearest' })
  }

  private button(name: string, press: () => unknown): HTMLButtonElement {
    return makeButton(name, () => this.run(press))
  }

  private run(press: () => unknown): void {
    // Starting from a resolved promise puts what press throws at once and what its promise rejects
    // with into the same catch.
    Promise.resolve()
      .then(press)
      .catch((error: unknown) => this.preview.toasts.notifyError(String(error)))
  }
}
