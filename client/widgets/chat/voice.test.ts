/*
 * Plays the phone for `Voice`, without a browser. `open` builds a device that notes each request
 * and the id it came with, and `answer` replies with the latest id unless given another. The tests
 * speak or listen, answer in the order of a phone, and compare what was asked of the phone with
 * what the conversation was told.
 */
import { expect, test, vi } from 'vitest'
import type { Element } from '../../widget'
import { Voice } from './voice'

function open(operatingSystem: string) {
  const asked: string[] = []
  const told: unknown[] = []
  let last = ''
  const device = {
    operatingSystem,
    // A reading is noted with its text, so the empty one that ends a reading appears as 'speak '
    // with a space.
    processRequest({ id, cbId, cnt }: { id: string; cbId: string; cnt: { msg?: { text: string } } }) {
      asked.push(cnt.msg ? `${id} ${cnt.msg.text}` : id)
      last = cbId
    },
  }
  // Has only what `Voice` touches. The device can't register elements, and `Voice` leaves that
  // step out.
  const element = { id: 'chat', client: { mainFrame: { device } } } as unknown as Element
  const voice = new Voice(element, (command, parameters) =>
    told.push(parameters ? [command, parameters] : command),
  )
  const answer = (id: string, result?: unknown, cbId = last): void =>
    voice.hear({ id, content: { result, cbId } })
  return { answer, asked, told, voice }
}

test('answers are read one after the other, then the user may speak', () => {
  const { answer, asked, told, voice } = open('android')
  voice.say('Ciao')
  voice.say('Che cosa desideri?')
  expect(asked).toEqual(['speak Ciao'])
  answer('speakCB')
  expect(asked.at(-1)).toBe('speak Che cosa desideri?')
  expect(told).toEqual([])
  answer('speakCB')
  expect(told).toEqual(['startlistening'])
})

test('a message without a voice ends what is being read, and nobody is asked to speak', () => {
  const { asked, told, voice } = open('android')
  voice.say('Ciao')
  voice.say('Che cosa desideri?')
  voice.say(undefined)
  voice.say(undefined)
  // The second text is dropped unread. The second call without a text asks nothing more, since the
  // first has already ended the reading.
  expect([asked, told]).toEqual([['speak Ciao', 'speak '], []])
})

test.each([
  [['una pizza'], { text: 'una pizza', cancel: false }],
  ['0', { text: '0', cancel: true }],
  ['No match', { text: 'No match', cancel: true }],
])('the answer %j of a phone ends what the user says', (result, heard) => {
  const { answer, told, voice } = open('android')
  voice.listen()
  answer('hasPermissionCB', true)
  // Words come as a list, while a bare text is the reason for a failure and counts as cancelled.
  answer('startListeningCB', result)
  expect(told).toEqual([['listeningresult', heard]])
})

test('the microphone stays off when the conversation has ended meanwhile, or the app has asked for itself', () => {
  const { answer, asked, voice } = open('android')
  // Nothing has been asked yet, so an answer with a strange id must not start anything.
  answer('hasPermissionCB', true, 'another')
  voice.listen()
  answer('hasPermissionCB', false)
  voice.stop()
  answer('requestPermissionCB', true)
  expect(asked).not.toContain('startListening')
})

test('on an iPhone a silence ends what the user says', () => {
  vi.useFakeTimers()
  const { told, voice } = open('ios')
  voice.listen()
  voice.hear({ id: 'onSpeechRecognized', content: ['una'] })
  // The first silence would end at 1000, but new words at 900 begin it anew. It now ends at 1900,
  // which the next step reaches exactly.
  vi.advanceTimersByTime(900)
  voice.hear({ id: 'onSpeechRecognized', content: ['una pizza'] })
  vi.advanceTimersByTime(1000)
  vi.useRealTimers()
  expect(told.at(-1)).toEqual(['listeningresult', { text: 'una pizza', cancel: false }])
})
