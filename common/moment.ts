// The date and time library with its time zones and the languages that the app can show dates in.

import moment from 'moment-timezone'
import 'moment/locale/de.js'
import 'moment/locale/en-gb.js'
import 'moment/locale/es.js'
import 'moment/locale/fr.js'
import 'moment/locale/it.js'
import 'moment/locale/pt.js'

// Loading a language also selects it for the whole process; values choose theirs one by one instead.
moment.locale('en')

export { moment }
export type { Moment } from 'moment-timezone'
