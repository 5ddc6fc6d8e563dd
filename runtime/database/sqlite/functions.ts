// The functions and operators that SQLite writes in its own way. They give the same results as the cloud's database.

import { countedOn } from '../sql/functions'
import type { FunctionTexts } from '../sql/functions'

/** Moments are stored in UTC, and end with its letter. Days and times of day are as they are. */
const LOCALLY = "CASE WHEN @1 LIKE '%Z' THEN 'localtime' ELSE '+0 days' END"
const part = (format: string): string => `CAST(STRFTIME('%${format}', @1, ${LOCALLY}) as integer)`
const twoDigits = (operand: string): string => `SUBSTR('0'||(${operand}),-2)`
/** In the form of the stored points in time, with which it is compared as a text. */
const NOW = "STRFTIME('%Y-%m-%dT%H:%M:%fZ','now')"
/** The first character of the text, `count` times. The engine itself can repeat only zeros. */
const repeat = (text: string, count: string): string =>
  `SUBSTR(REPLACE(HEX(ZEROBLOB((${count})/2+1)),'0',SUBSTR(${text},1,1)),1,${count})`

export const FUNCTIONS: FunctionTexts = {
  operators: {
    '%': '@1 % @2',
  },
  functions: {
    now: NOW,
    nowts: NOW,
    today: "DATE('now','localtime')",
    time: "STRFTIME('%H:%M:%f','now','localtime')",
    toDate: `DATE((@1)||'-'||${twoDigits('@2')}||'-'||${twoDigits('@3')})`,
    toTime: `TIME(${['@1', '@2', '@3'].map(twoDigits).join("||':'||")})||'.000'`,
    year: part('Y'),
    month: part('m'),
    day: part('d'),
    hour: part('H'),
    minute: part('M'),
    second: part('S'),
    weekDay: part('w'),
    yearDay: part('j'),
    week: part('V'),
    getDate: `DATE(@1,${LOCALLY})`,
    getTime: `STRFTIME('%H:%M:%f',@1,${LOCALLY})`,

    int: 'CAST(@1 as integer)',
    ceil: '(CAST(@1 as integer)+((@1)>CAST(@1 as integer)))',
    floor: '(CAST(@1 as integer)-((@1)<CAST(@1 as integer)))',
    // A decimal number that ends with a half is a little smaller in binary form, and would be rounded down.
    round: 'ROUND((@1)*1.00000000000001, @2)',
    trunc: '(CAST((@1)*1.00000000000001*POWER(10,@2) as integer)/POWER(10.0,@2))',
    divideDecimals: '(CAST(@1 as real)/(@2))',
    decimalRemainder: 'ROUND((@1)-(@2)*CAST(CAST(@1 as real)/(@2) as integer), 9)',
    log10: 'LOG10(@1)',
    sign: 'CASE WHEN @1>0 THEN 1 WHEN @1<0 THEN -1 ELSE 0 END',

    // Date-times are stored as texts, and numbers keep all their digits.
    exactText: '@1',
    left: 'SUBSTR(@1, 1, @2)',
    right: 'SUBSTR(@1, -(@2), @2)',
    substr: 'SUBSTR(@1, @2, @3)',
    spaces: repeat("' '", '@1'),
    replicate: repeat('@1', '@2'),
    lpad: `(${repeat('@3', 'MAX((@2)-LENGTH(@1),0)')}||SUBSTR(@1,1,@2))`,
    rpad: `SUBSTR(@1||${repeat('@3', '@2')},1,@2)`,
    find: 'INSTR(@2, @1)',
    findFrom: countedOn('INSTR(SUBSTR(@2, @3), @1)'),
  },
}
