// Tells what an item of the trace means, for somebody who doesn't know the code.

import type { TraceItem } from '../../../runtime/cloud'
import { plainText } from '../../../common/texts'

/**
 * Turns one item of the trace into a short Italian sentence and a flag that marks it as grave.
 * sentenceOf looks at the kind first, then at the type, and falls back to the joined message when
 * neither is known. Operations go on to operationSentence, which translates the command and the
 * outcome with the two maps and leaves unknown words readable.
 */
interface Sentence {
  readonly frase: string
  readonly grave: boolean
}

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

export function sentenceOf({ type, kind, msg, params = [] }: TraceItem): Sentence {
  const values = [msg].flat().map((value) => plainText(value))
  // A parameter that is missing, or has no value, is handed on as an empty text, so the sentence
  // around it is still built.
  const told = (name: string): string => plainText(params.find(({ _n }) => _n === name)?._v ?? '')
  if (kind === 'operation') return operationSentence(values)
  if (kind === 'refusal') return { frase: `Rifiutata: «${values.join(' ')}»`, grave: true }
  if (kind === 'message') return { frase: `L’utente ha letto: «${values.join(' ')}»`, grave: false }
  if (type === 'x') return { frase: `Errore: ${told('message')}`, grave: true }
  if (type === 'w') return { frase: `Avviso: ${told('message')}`, grave: false }
  if (type === 'r') return { frase: told('SQL'), grave: false }
  if (type === 'rs')
    return { frase: `Righe: ${told('Total rows')}, in ${told('Elapsed time (ms)')} ms`, grave: false }
  return { frase: values.join(' '), grave: false }
}

function operationSentence([name = '', outcome, duration = '']: readonly string[]): Sentence {
  // An outcome that the map doesn't know, or none at all, adds no words: only the name and the
  // duration remain.
  const said = OUTCOMES.get(outcome)
  // For example, 'remoteLoad ZOVIR.Ordine' with 'failed' and '12' becomes «Legge Ordine non è
  // riuscita (12)», and is grave.
  const words = name.split(' ').map((word) => COMMANDS.get(word) ?? word.replace('ZOVIR.', ''))
  return {
    frase: [...words, ...(said ? [said] : []), `(${duration})`].join(' '),
    grave: outcome === 'failed',
  }
}
