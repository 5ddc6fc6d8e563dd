// The date and time library with its time zones and the languages that the app can show dates in.

import moment from 'moment-timezone'
import 'moment/locale/de'
import 'moment/locale/en-gb'
import 'moment/locale/es'
import 'moment/locale/fr'
import 'moment/locale/it'
import 'moment/locale/pt'

// Loading a language also selects it for the whole process; values choose theirs one by one instead.
moment.locale('en')

export { moment }
export type { Moment } from 'moment-timezone'
