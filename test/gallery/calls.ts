// Both ends of a call on one page. They find each other through their session, as two browsers that share it do: the
// sample app shows that ("Parla con qualcuno").

import { button, screenOf, text } from '../../runtime'
import { call } from '../../runtime/view/sets/calls'
import { samplePage } from './sample'

const picture = { height: '200px', marginBottom: '12px' }

export class Calls extends screenOf('Calls', {
  page: samplePage('Chiamata', {
    anna: call({ style: picture }),
    bruno: call({ style: picture }),
    begin: button({ label: 'Anna chiama Bruno' }),
    end: button({ label: 'Chiudi', outline: true, disabled: true }),
    state: text({ text: 'Servono una videocamera e un microfono.' }),
  }),
}) {
  /**
   * Wires the two ends by hand. Anna places the call and Bruno answers it, and show keeps the
   * buttons opposite: while isTalking is true, begin is disabled and end is enabled.
   */
  override onBuild(): void {
    const { anna, begin, bruno, end, state } = this.page.samples
    const show = (text: string, isTalking: boolean): void => {
      state.innerText = text
      begin.disabled = isTalking
      end.disabled = !isTalking
    }
    // Anna needs Bruno's peer id before startCall, so it is copied over whenever his widget
    // reports a change.
    bruno.onChange = () => (anna.peerId = bruno.peerId)
    begin.onClick = () => {
      show('Anna chiama…', true)
      anna.startCall()
    }
    end.onClick = () => {
      show('Anna ha chiuso.', false)
      anna.endCall()
    }
    // The popup's answer is compared with a position in buttons: 1 is 'Rispondi' and starts
    // Bruno's side. Reordering the buttons would swap the meaning. Any other answer ends the call.
    bruno.onIncomingCall = async () => {
      const answer = await this.app.popup({
        type: 'alert',
        title: 'Anna ti chiama',
        buttons: ['Rifiuta', 'Rispondi'],
      })
      if (answer === 1) bruno.startCall()
      else bruno.endCall()
    }
    anna.onStartCall = () => show('Si vedono e si sentono.', true)
    anna.onEndCall = () => show('Bruno ha chiuso.', false)
    // An error at either end returns the page to its idle state, so begin can be pressed again.
    for (const each of [anna, bruno])
      each.onError = () => show('Il browser non dà la videocamera o il microfono.', false)
  }
}
