// Reads and writes what is held to the phone. What an app wants written goes to the first tag that comes.

import { registerPlugin } from '@capacitor/core'
import type { PluginListenerHandle } from '@capacitor/core'
import { bufferToHex, stringToBuffer } from '../../common/buffers'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import { inBackground } from '../launcher/background'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'
import type { DeviceCall } from './deviceCall'
import { errorText } from './errors'
import { Watches } from './watches'

interface TextRecord {
  tnf: number
  type: number[]
  id: number[]
  payload: number[]
}

interface TagEvent {
  type: string
  tag: { id?: number[]; ndefMessage?: TextRecord[] | null }
}

interface NfcPlugin {
  isSupported(): Promise<{ supported: boolean }>
  getStatus(): Promise<{ status: string }>
  startScanning(options: object): Promise<void>
  stopScanning(): Promise<void>
  write(options: { records: TextRecord[] }): Promise<void>
  erase(): Promise<void>
  makeReadOnly(): Promise<void>
  showSettings(): Promise<void>
  addListener(event: 'nfcEvent', listener: (event: TagEvent) => void): Promise<PluginListenerHandle>
}

/** Its package belongs to shell/package.json. */
const Nfc = registerPlugin<NfcPlugin>('CapacitorNfc')
/** For iPhones, which otherwise find one tag in a session. The project brings it along: see `tools/phone/NextTag.swift`. */
const NextTag = registerPlugin<{ find(): Promise<void> }>('NextTag')
/** Milliseconds. An iPhone finds a tag that stays there again and again. After this time it counts as a new one. */
const AWAY = 2000
/** Otherwise an iPhone only knows tags that something is written on, and stops after the first one. */
const ALL_TAGS = { iosSessionType: 'tag', invalidateAfterFirstRead: false }
const WELL_KNOWN = 1
const MIME = 2
const TEXT = 0x54
const LANGUAGE = 'en'
/** Of the first byte of a text, the part that tells how long its language's name is. */
const LANGUAGE_LENGTH = 0x3f

type Wishes = Readonly<Record<string, unknown>>

export function nfc({
  system,
}: Launcher): AdapterOf<'nfc', 'showSettings' | 'beginSession' | 'invalidateSession'> {
  const watches = new Watches()
  const isDone = (work: Promise<void>): Promise<boolean> =>
    work.then(
      () => true,
      () => false,
    )
  return {
    operations: {
      isAvailable: async () =>
        (await Nfc.isSupported()).supported && (await Nfc.getStatus()).status === 'NFC_OK',

      listen: ({ type, options }, call) =>
        watches.begin(call.app, async () => {
          const { mimeType, ...others }: Wishes = asRecord(options)
          let wishes: Wishes | undefined = others
          const hear = async (event: TagEvent): Promise<void> => {
            if (!isWanted(event, type, mimeType)) return
            const wanted = wishes
            wishes = undefined
            call.event('Tag', (wanted && (await fulfil(wanted, event))) ?? describe(event))
          }
          const report = (event: TagEvent): Promise<void> =>
            hear(event).catch((error: unknown) => call.event('Tag', errorText(error)))
          let former = { id: '', time: 0 }
          const reportOnIphone = async (event: TagEvent): Promise<void> => {
            const id = String(event.tag.id)
            if (id !== former.id || Date.now() - former.time > AWAY) await report(event)
            former = { id, time: Date.now() }
            await NextTag.find()
          }
          const listener = await Nfc.addListener('nfcEvent', (event) =>
            inBackground(system === 'ios' ? reportOnIphone(event) : report(event)),
          )
          await Nfc.startScanning(ALL_TAGS)
          return async () => {
            await listener.remove()
            await Nfc.stopScanning()
          }
        }),

      unListen: (_parameters, { app }: DeviceCall) => watches.end(app),

      showSettings: () => isDone(Nfc.showSettings()),
      beginSession: () => isDone(Nfc.startScanning(ALL_TAGS)),
      invalidateSession: () => isDone(Nfc.stopScanning()),
    },
    stopApp: (app) => watches.end(app),
  }
}

/** Apps listen to all tags ("tag"), to those with records ("ndef"), or to records of one kind ("mime"). */
function isWanted({ tag: { ndefMessage } }: TagEvent, type: unknown, mimeType: unknown): boolean {
  if (type !== 'mime') return type === 'tag' || Boolean(ndefMessage)
  return (ndefMessage ?? []).some(
    (record) => record.tnf === MIME && String.fromCharCode(...record.type) === mimeType,
  )
}

/** Gives what has been done last, or why it has failed. Undefined when nothing was to be done. */
async function fulfil(
  { write, erase, makeReadOnly }: Wishes,
  { tag }: TagEvent,
): Promise<string | undefined> {
  let outcome: string | undefined
  if (write !== undefined) {
    const text = plainText(write)
    await Nfc.write({ records: [...(erase ? [] : (tag.ndefMessage ?? [])), textRecord(text)] })
    outcome = `ok-wrote:${text}`
  } else if (erase) {
    await Nfc.erase()
    outcome = 'ok-erased'
  }
  if (!makeReadOnly) return outcome
  await Nfc.makeReadOnly()
  return 'ok-readonly'
}

function describe({ type, tag }: TagEvent): object {
  const { id, ndefMessage } = tag
  return {
    ...tag,
    eventType: type,
    ...(id && { id: bufferToHex(Uint8Array.from(id)) }),
    ...(ndefMessage && { textMessage: ndefMessage.filter(({ tnf }) => tnf === WELL_KNOWN).map(textOf) }),
  }
}

function textRecord(text: string): TextRecord {
  const payload = [LANGUAGE.length, ...stringToBuffer(LANGUAGE + text)]
  return { tnf: WELL_KNOWN, type: [TEXT], id: [], payload }
}

function textOf({ payload: [first = 0, ...others] }: TextRecord): string {
  return new TextDecoder().decode(Uint8Array.from(others.slice(first & LANGUAGE_LENGTH)))
}
