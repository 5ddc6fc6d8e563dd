// What the session says of its feedback. The form is only loaded where people may test the app. It must be there before the
// network fails, since that is what they may have to tell.

import type { FeedbackAnswer, FeedbackOptions, FeedbackSettings } from '../../common/feedback'
import type { FeedbackForm } from '../feedback/form'
import type { MainFrame } from '../mainFrame'
import { postToPreview } from './preview'

export interface FeedbackState {
  /** Empty until the session has told them. */
  readonly settings: FeedbackSettings
  form?: FeedbackForm
  /** A text that wasn't sent comes back in the next form. */
  draft?: string
  /** The form waits for the settings. */
  waiting?: FeedbackOptions | undefined
}

export const feedbackCommands = {
  isFeedbackEnabledResponse(frame: MainFrame, settings: FeedbackSettings) {
    const { feedback } = frame
    Object.assign(feedback.settings, settings)
    postToPreview({ ...settings, type: 'isFeedbackEnabledResponse' })
    if (settings.enabled) loadForm().catch(() => undefined)
    if (feedback.waiting) openForm(frame, feedback.waiting)
    feedback.waiting = undefined
  },
  showAddFeedbackPopup(frame: MainFrame, { opt = {} }: { opt?: FeedbackOptions } = {}) {
    if (frame.feedback.settings.enabled !== undefined) openForm(frame, opt)
    else {
      frame.feedback.waiting = opt
      frame.sendEvents([{ id: 'isFeedbackEnabled' }])
    }
  },
  feedbackCommandResponse({ feedback }: MainFrame, answer: FeedbackAnswer) {
    const { op, res, err, fromApp } = answer
    if (err !== undefined) console.error('Error sending the feedback:', err)
    postToPreview({ type: 'feedbackResponse', op, res, err, fromApp })
    if (fromApp) feedback.form?.showAnswer(answer)
  },
}

const loadForm = () => import('../feedback/form')

function openForm(frame: MainFrame, options: FeedbackOptions): void {
  const open = async (): Promise<void> => {
    const { FeedbackForm: Form } = await loadForm()
    frame.feedback.form = new Form(frame, options)
  }
  open().catch((error: unknown) => console.error('The feedback form could not be opened:', error))
}
