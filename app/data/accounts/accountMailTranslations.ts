// Translations of the mails that people get about their accounts.

import type { Translations } from '../../../runtime'

export const accountMailTranslations: Translations = {
  en: {
    'Registrazione su @app': 'Welcome to @app',
    'Benvenuto!': 'Welcome!',
    'Ciao @username!': 'Hello @username!',
    'Grazie per esserti registrato su @app!': 'Thank you for signing up to @app!',
    "Di seguito le credenziali per effettuare il login sull'app:": 'Here are your login details for the app:',
    'Username: <b>@username</b>': 'Username: <b>@username</b>',
    'Password: <b>@password</b>': 'Password: <b>@password</b>',
    "Accedi sempre con <b>Facebook</b> per effettuare il login sull'app":
      'To log in to the app, always use <b>Facebook</b>',
    'Benvenuto su @app!!': 'Welcome to @app!',
    "Sei un SubAgente dell'agenzia @employer!!": 'You are a sub-agent of the agency @employer.',
    'Il tuo negozio <b>@employer</b> è ora disponibile nel nostro catalogo!':
      'Your shop <b>@employer</b> is now in our catalogue!',
    'Entra nel nostro portale per poter caricare negozi e prodotti!':
      'Visit our portal to add shops and products!',
    'Entra nel nostro portale per poter caricare i tuoi prodotti!': 'Visit our portal to add your products!',
    'Di seguito le credenziali per effettuare il login:': 'Here are your login details:',
    'Portale:': 'Portal:',
    'Buone vendite!!': 'We wish you good sales!',
    'Saluti dal team di Lunaverde!': 'The Lunaverde team',
    'Scarica la nostra app!': 'Download our app!',
    'Buono shopping!!': 'Enjoy your shopping!',
    'Buono shopping!': 'Enjoy your shopping!',
    'Saluti dal team di @app!': 'The @app team',
    'Hai richiesto il recupero della password. Quella che trovi qui vale al massimo due ore: accedi e scegline una nuova.':
      'You asked to reset your password. The one below works for two hours at most: log in and choose a new one.',
    'Hai richiesto la modifica della password e ne è stata generata una nuova':
      'You asked for a new password, and here it is',
  },
}
