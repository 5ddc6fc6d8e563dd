// The functions and operators that PostgreSQL writes in its own way.

import { countedOn } from '../sql/functions'
import type { FunctionTexts } from '../sql/functions'

export const FUNCTIONS: FunctionTexts = {
  operators: {
    '%': 'MOD(@1, @2)',
    // Without the cast it finds nothing in a company's enums.
    // A backslash in a search text is an ordinary sign, as in other databases.
    like: "CAST(@1 AS TEXT) ILIKE @2 ESCAPE ''",
    'not like': "CAST(@1 AS TEXT) NOT ILIKE @2 ESCAPE ''",
    'like escaped': "CAST(@1 AS TEXT) ILIKE @2 ESCAPE '\\'",
    'not like escaped': "CAST(@1 AS TEXT) NOT ILIKE @2 ESCAPE '\\'",
  },
  functions: {
    // Compared with a text that isn't among its values, an enum would fail. Indexes of texts know them with the cast, too.
    enumText: 'CAST(@1 AS TEXT)',
    time: 'LOCALTIME',
    toDate: 'MAKE_DATE(CAST(@1 AS INTEGER), CAST(@2 AS INTEGER), CAST(@3 AS INTEGER))',
    toTime: 'MAKE_TIME(CAST(@1 AS INTEGER), CAST(@2 AS INTEGER), @3)',
    year: 'EXTRACT(YEAR FROM @1)',
    month: 'EXTRACT(MONTH FROM @1)',
    day: 'EXTRACT(DAY FROM @1)',
    hour: 'EXTRACT(HOUR FROM @1)',
    minute: 'EXTRACT(MINUTE FROM @1)',
    second: 'TRUNC(EXTRACT(SECOND FROM @1))',
    weekDay: 'EXTRACT(DOW FROM @1)',
    yearDay: 'EXTRACT(DOY FROM @1)',
    week: 'EXTRACT(WEEK FROM @1)',
    getDate: 'DATE(@1)',
    getTime: 'CAST(@1 AS TIME)',

    int: 'TRUNC(@1)',
    ceil: 'CEILING(@1)',
    floor: 'FLOOR(@1)',
    round: 'ROUND(CAST(@1 AS NUMERIC), @2)',
    trunc: 'TRUNC(CAST(@1 AS NUMERIC), @2)',
    log10: 'LOG(@1)',

    left: 'SUBSTRING((@1) FROM 1 FOR (@2))',
    right: 'SUBSTRING(@1 FROM (LENGTH(@1)-(@2)+1) for (@2))',
    substr: 'SUBSTRING(@1, @2, @3)',
    spaces: "LPAD(' ', @1)",
    replicate: 'REPEAT(SUBSTRING((@1) FROM 1 FOR 1), @2)',
    lpad: 'LPAD(@1, @2, SUBSTR(@3, 1, 1))',
    rpad: 'RPAD(@1, @2, SUBSTR(@3, 1, 1))',
    find: 'POSITION(@1 IN @2)',
    findFrom: countedOn('POSITION(@1 IN SUBSTR(@2, @3))'),
  },
}
