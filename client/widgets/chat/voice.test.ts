import { expect, test, vi } from 'vitest'
import type { Client } from '../../widget'
import { Voice } from './voice'

interface Hearer {
  handleRegisteredEvent(message: { id: string; content?: unknown }): void
}

function open(operatingSystem: string) {
  let hearer: Hearer | undefined
  const asked: string[] = []
  const told: unknown[] = []
  const device = {
    operatingSystem,
    processRequest: ({ id, cnt }: { id: string; cnt: { msg?: { text: string } } }) =>
      asked.push(cnt.msg ? `${id} ${cnt.msg.text}` : id),
    registerElement: (one: Hearer) => (hearer = one),
  }
  const voice = new Voice({ mainFrame: { device } } as unknown as Client, 'chat', (command, parameters) =>
    told.push(parameters ? [command, parameters] : command),
  )
  const answer = (id: string, content?: unknown): void => hearer?.handleRegisteredEvent({ id, content })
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
  expect([asked, told]).toEqual([['speak Ciao', 'speak '], []])
})

test.each([
  [['una pizza'], { text: 'una pizza', cancel: false }],
  ['0', { text: '0', cancel: true }],
])('the answer %j of a phone ends what the user says', (result, heard) => {
  const { answer, told, voice } = open('android')
  voice.listen()
  answer('startListeningCB', { result })
  expect(told).toEqual([['listeningresult', heard]])
})

test('on an iPhone a silence ends what the user says', () => {
  vi.useFakeTimers()
  const { answer, told, voice } = open('ios')
  voice.listen()
  answer('onSpeechRecognized', ['una'])
  vi.advanceTimersByTime(900)
  answer('onSpeechRecognized', ['una pizza'])
  vi.advanceTimersByTime(1000)
  vi.useRealTimers()
  expect(told.at(-1)).toEqual(['listeningresult', { text: 'una pizza', cancel: false }])
})
