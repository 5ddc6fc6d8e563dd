// The words that widgets say by themselves, mostly to screen readers. They follow the language of the page. Whoever reads
// none of the two gets the English ones.

const ENGLISH: Readonly<Record<string, string>> = {
  Indietro: 'Back',
  Chiudi: 'Close',
  Cerca: 'Search',
  Sposta: 'Move',
  Avanti: 'Next',
  Cancella: 'Clear',
  Scelte: 'Choices',
  Anno: 'Year',
  Mese: 'Month',
  Giorno: 'Day',
  Ora: 'Hour',
  Minuti: 'Minutes',
  Valore: 'Value',
  da: 'from',
  a: 'to',
  'Uno in più': 'One more',
  'Uno in meno': 'One less',
  'Cambia segno': 'Change sign',
  Punto: 'Point',
  Fine: 'Done',
  'Prima pagina': 'First page',
  'Ultima pagina': 'Last page',
  'Vai alla pagina {{index}}': 'Go to page {{index}}',
  '{{index}} di {{slidesLength}}': '{{index}} of {{slidesLength}}',
  'Paga {{amount}}': 'Pay {{amount}}',
  'Il servizio di pagamento non è raggiungibile.': 'The payment service can’t be reached.',
}

/** `english`: for words that only one widget says. */
export function ownWords(italian: string, english = ENGLISH[italian]): string {
  const { lang } = document.documentElement
  return (lang && !lang.startsWith('it') && english) || italian
}
