// What the server itself says to people, beside the field with which they have sent a file, for example. It is written in
// Italian where it is said. The build notes how the app says it.

import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { plainText } from '../common/texts'
import { asRecord, parseJson } from '../common/values'

export const ENGLISH_ANSWERS = {
  'Il server si sta riavviando. Riprova tra poco.': 'The server is restarting. Try again in a moment.',
  'La sessione è finita. Ricarica la pagina.': 'The session has ended. Load the page again.',
  'I dati non sono arrivati per intero. Riprova.': 'Not all of it has arrived. Try again.',
  'Il server non ha risposto in tempo. Riprova.': 'The server didn’t answer in time. Try again.',
  'La risposta non si può inviare.': 'The answer can’t be sent.',
  'La richiesta è troppo grande.': 'The request is too large.',
  'Il modulo è troppo grande.': 'The form is too large.',
  'Il file è troppo grande.': 'The file is too large.',
  'Non più di 20 file alla volta.': 'No more than 20 files at a time.',
  'Troppi file in una volta. Riprova tra poco.': 'Too many files at once. Try again in a moment.',
  'Ora non possiamo ricevere file. Riprova più tardi.': 'We can’t take files now. Try again later.',
  'Questo indirizzo non vale più. Il server ne scrive uno nuovo nel suo log.':
    'This address is no longer valid. The server writes a new one into its log.',
}

export type HostAnswer = keyof typeof ENGLISH_ANSWERS
export type Say = (answer: HostAnswer) => string

/** Where the build notes them. */
export const ANSWERS_FILE = 'cloud/answers.json'

export async function readAnswers(distFolder: string): Promise<Say> {
  const noted = await readFile(join(distFolder, ANSWERS_FILE), 'utf8').catch(() => '')
  const answers = new Map(Object.entries(asRecord(parseJson(noted))))
  return (answer) => plainText(answers.get(answer) ?? answer)
}
