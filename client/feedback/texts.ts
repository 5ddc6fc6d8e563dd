// The form's own words. They follow the browser's language, because the app's translations may not be there yet when
// something fails.

const TEXTS = {
  title: ['Lascia un feedback', 'Leave a feedback'],
  author: ['Il tuo nome', 'Your name'],
  description: ['Il tuo feedback', 'Your feedback'],
  screenshot: ['Allega uno screenshot', 'Attach screenshot'],
  notification: ['Tienimi informato', 'Keep me informed'],
  email: ['Email', 'Email'],
  submit: ['Invia il feedback', 'Add feedback'],
  cancel: ['Chiudi', 'Close'],
  close: ['Chiudi', 'Close'],
  successMessage: ['Feedback inviato con successo', 'Feedback sent successfully'],
  sendingMessage: ['Invio del feedback in corso...', 'Sending feedback...'],
  number: ['Il tuo numero è', 'Your number is'],
  off: ['Il servizio di feedback non è abilitato', 'Feedback service not enabled'],
  onlineInIde: [
    'Il servizio di feedback può essere usato solo nelle applicazioni offline o in applicazioni installate',
    'The feedback service can be used only in offline application or in installed applications',
  ],
  failed: ['Errore nell’invio del feedback', 'Error sending feedback'],
  noPicture: [
    'Lo screenshot non è riuscito: toglilo e riprova',
    'The screenshot failed: leave it out and try again',
  ],
} as const

/**
 * Taken from the keys, so a new entry in the table extends the type by itself.
 */
export type TextName = keyof typeof TEXTS

/**
 * Asks the browser at each call: `it` and `it-IT` give true, `en-US` gives false.
 */
export const isItalian = (): boolean => navigator.language.includes('it')

/**
 * Each entry is a pair with Italian first and English second, and the order must hold because the
 * position alone picks the language. With `it-IT`, `cancel` gives index 0, `Chiudi`; with `de-DE`
 * it gives index 1, `Close`, since English serves everyone else.
 */
export function textOf(name: TextName): string {
  return TEXTS[name][isItalian() ? 0 : 1]
}
