// Tells what an item of the trace means, for somebody who doesn't know the code.

import { plainText } from '../../../common/texts'
import type { Translate } from '../../session/translation'
import { itemTypes } from '../../trace/items'
import type { TraceItem } from '../../trace/items'

/**
 * The names are those of the fields of `MsgDebug`, since `messagesIn` spreads the result into a
 * new document.
 */
interface Sentence {
  readonly frase: string
  readonly grave: boolean
}

/**
 * The values are also the keys of the English texts, so a new one needs its entry there. A command
 * that isn't listed appears under its own name.
 */
const COMMANDS: ReadonlyMap<string, string> = new Map([
  ['remoteLoad', 'Legge'],
  ['remoteSave', 'Salva'],
  ['remoteSaveCollection', 'Salva'],
  ['saveOutcome', 'Chiede se è salvato'],
])

const OUTCOMES: ReadonlyMap<unknown, string> = new Map([
  ['begun', 'è in corso'],
  ['waits', 'ha molti dati e aspetta il suo turno'],
  ['failed', 'non è riuscita'],
  ['unheard', 'è riuscita, ma il telefono non era più collegato'],
  ['late', 'non è iniziata: il telefono non era più collegato'],
])

/**
 * The kind is asked before the type, as it says more. Whatever fits no case shows its plain
 * message.
 */
export function sentenceOf({ type, kind, msg, params = [] }: TraceItem, say: Translate): Sentence {
  // `msg` may be one value or a list; wrapping and flattening makes a list of both.
  const values = [msg].flat().map((value) => plainText(value))
  const said = values.join(' ')
  const told = (name: string): string => plainText(params.find(({ _n }) => _n === name)?._v ?? '')
  const message = told('message')
  if (kind === 'operation') return operationSentence(values, say)
  if (kind === 'refusal') return { frase: say({ t: 'Rifiutata: «@said»' }, { said }), grave: true }
  if (kind === 'message') return { frase: say({ t: 'L’utente ha letto: «@said»' }, { said }), grave: false }
  if (type === itemTypes.exception) return { frase: say({ t: 'Errore: @message' }, { message }), grave: true }
  if (type === itemTypes.warning) return { frase: say({ t: 'Avviso: @message' }, { message }), grave: false }
  if (type === itemTypes.query) return { frase: told('SQL'), grave: false }
  if (type !== itemTypes.result) return { frase: said, grave: false }
  const [rows, time] = [told('Total rows'), told('Elapsed time (ms)')]
  return { frase: say({ t: 'Righe: @rows, in @time ms' }, { rows, time }), grave: false }
}

/** `operation`: "ZOVIR.Utente.accedi", or a command and the class of its documents, "remoteLoad ZOVIR.Negozio". */
function operationSentence(
  [operation = '', outcome, duration = '']: readonly string[],
  say: Translate,
): Sentence {
  // "remoteLoad ZOVIR.Negozio" has a second word and becomes "Legge Negozio".
  // "ZOVIR.Utente.accedi" has none and becomes "Utente.accedi".
  const [name = '', documents] = operation.split(' ')
  const words =
    documents === undefined
      ? [withoutNamespace(name, 2)]
      : [say({ t: COMMANDS.get(name) ?? name }), withoutNamespace(documents, 1)]
  // An outcome that isn't in the table adds no words, and only the duration follows.
  const ending = OUTCOMES.get(outcome)
  return {
    frase: [...words, ...(ending ? [say({ t: ending })] : []), `(${duration})`].join(' '),
    grave: outcome === 'failed',
  }
}

/**
 * Keeps the last `parts` pieces; a name with fewer stays whole.
 */
function withoutNamespace(name: string, parts: number): string {
  return name.split('.').slice(-parts).join('.')
}
