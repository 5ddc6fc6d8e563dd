// The texts of the trace viewer in English, by their Italian words.

export const english: Readonly<Record<string, string>> = {
  // --- The list of visits ---
  Giorno: 'Day',
  'Nome utente': 'User name',
  Ora: 'Time',
  'Solo problemi': 'Only problems',
  Aggiorna: 'Refresh',
  Inizio: 'Start',
  Fine: 'End',
  'Nome sessione': 'Session name',
  'Ultimo problema': 'Latest problem',
  Ospite: 'Guest',
  'Visite: @count': 'Visits: @count',
  'Le ultime @shown di @count visite': 'The latest @shown of @count visits',
  'Il processo del server si è interrotto': 'The server’s process has broken off',

  // --- What happened in a visit ---
  '‹ Elenco': '‹ List',
  'Questa sessione non c’è più': 'This session isn’t there any more',
  'Il telefono si collega': 'The phone connects',
  'Il telefono non è più collegato': 'The phone isn’t connected any more',
  'Telefono: @sentence': 'Phone: @sentence',
  Legge: 'Reads',
  Salva: 'Saves',
  'Chiede se è salvato': 'Asks whether it is saved',
  'è in corso': 'is still running',
  'ha molti dati e aspetta il suo turno': 'has much data and waits for its turn',
  'non è riuscita': 'has failed',
  'è riuscita, ma il telefono non era più collegato': 'was done, but the phone wasn’t connected any more',
  'non è iniziata: il telefono non era più collegato': 'hasn’t begun: the phone wasn’t connected any more',
  'Rifiutata: «@said»': 'Refused: “@said”',
  'L’utente ha letto: «@said»': 'The user has read: “@said”',
  'Errore: @message': 'Error: @message',
  'Avviso: @message': 'Warning: @message',
  'Righe: @rows, in @time ms': 'Rows: @rows, in @time ms',

  // --- Tickets ---
  Segnalazioni: 'Tickets',
  'Nessuna segnalazione': 'No tickets',
  Immagine: 'Picture',
  'Che cosa è successo': 'What happened',
  Elimina: 'Remove',
  Annulla: 'Cancel',
  'Eliminare la segnalazione n. @code con la sua immagine?': 'Remove ticket no. @code with its picture?',
}
