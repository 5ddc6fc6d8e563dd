// Lets testers tell the app's makers what they think, in a form over the running app. The tickets are kept on the cloud, or
// by another server (`runtime/feedback/`).

import type { FeedbackAnswer, FeedbackOptions } from '../../common/feedback'
import { asRecord, isRecord } from '../../common/values'
import { toError } from '../errors/exceptions'
import type { File } from '../fs/file'
import type { Session } from './session'

/** Passes on what a tester, or the developer's page, asks for. Gives what the renderer is told. */
export type FeedbackDesk = (session: Session, command: unknown, picture?: File) => Promise<FeedbackAnswer>

export class Feedback {
  private isOn: boolean | undefined
  private address = ''
  private isShownInPreview = true
  /** A picture of the screen whose ticket hasn't come yet. The next one replaces it, and it goes with the session. */
  private picture: File | undefined

  constructor(private readonly session: Session) {}

  /** Without a word of the app, the server's owner decides. */
  get enabled(): boolean {
    return this.isOn ?? this.session.getParameter('feedback') === 'true'
  }

  set enabled(enabled: boolean) {
    const wasOn = this.enabled
    this.isOn = enabled
    if (enabled && !wasOn) this.tellRenderer()
  }

  /** The server that keeps the tickets. Without one, the app's own cloud does. */
  get serverUrl(): string {
    return this.address
  }

  set serverUrl(serverUrl: string) {
    if (serverUrl === this.address) return
    this.address = serverUrl
    if (this.enabled) this.tell({ enabled: true, serverUrl })
  }

  /** Whether the developer's page offers its list of tickets. */
  get showInPreview(): boolean {
    return this.isShownInPreview
  }

  set showInPreview(showInPreview: boolean) {
    this.isShownInPreview = showInPreview
    if (this.enabled) this.tell({ enabled: true, showInPreview })
  }

  /** Opens the form. */
  newFeedback(opt: FeedbackOptions = {}): void {
    this.session.sendCommands([{ id: 'showAddFeedbackPopup', cnt: { opt, serverUrl: this.serverUrl } }])
  }

  tellRenderer(): void {
    const { enabled, serverUrl, showInPreview } = this
    const ide = this.session.application.parentType === 'ide'
    this.tell({ enabled, serverUrl, ide, showInPreview })
    // It must be there when the network fails: that may be what somebody has to tell.
    if (enabled) this.session.application.loadFeedbackDesk?.().catch(() => undefined)
  }

  /** Takes a picture of the screen. Its ticket comes next. */
  async takePicture(picture: File | undefined): Promise<void> {
    const { picture: former } = this
    this.picture = picture
    await former?.removeIfThere()
  }

  async feedbackCommand(command: unknown): Promise<void> {
    const isWithPicture = isRecord(command) && Boolean(command.screenshot)
    const picture = isWithPicture ? this.picture : undefined
    this.session.sendCommands([{ id: 'feedbackCommandResponse', cnt: await this.ask(command, picture) }])
    if (isWithPicture) await this.takePicture(undefined)
  }

  private async ask(command: unknown, picture: File | undefined): Promise<FeedbackAnswer> {
    const { session } = this
    try {
      const answer = await session.application.loadFeedbackDesk!()
      return await answer(session, command, picture)
    } catch (error) {
      const { op, fromApp } = asRecord(command) as FeedbackAnswer
      return { op, fromApp, err: { err: toError(error).message } }
    }
  }

  private tell(settings: object): void {
    // One that starts later asks for all of them.
    if (this.session.runningSession)
      this.session.sendCommands([{ id: 'isFeedbackEnabledResponse', cnt: settings }])
  }
}
