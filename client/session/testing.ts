// What the session says to the development page, when that records or repeats a test. In all other pages nobody listens.

import type { MainFrame } from '../mainFrame'
import { postToPreview } from './preview'

const tell = (id: string, content: object): void =>
  postToPreview({ type: 'testAutoMsg', content: { id, ...content } })

export const testCommands = {
  sendMessageToTestAuto: (_frame: MainFrame, message: unknown) => postToPreview(message),
  getTaggingDataResults: (_frame: MainFrame, taggingData: unknown) =>
    tell('taggingDataResults', { taggingData }),
  /** The values that belong to a recording go back to the session, which may keep them. */
  setTaggingData: (frame: MainFrame, content: unknown) =>
    frame.sendEvents([{ id: 'saveTaggingData', content }]),
  consoleTest: (_frame: MainFrame, value: object) => tell('consoleTest', value),
  sendExceptionToTestAuto: (_frame: MainFrame, error: object) => tell('exception', error),
}
