// The lists of the usage statistics: what can be asked for, and how it can be grouped. They are for the screens that will
// show the statistics.

import { bilingual, valueList, nameList } from './valueList'
import type { NamedTexts } from './valueList'

/**
 * Two levels meet here: each key of `categories` returns below as a list of its own, whose
 * `groupBy` says how its numbers can be split and whose `statsType` says which numbers there are.
 * So 'diffSync' leads to the grouping 'duration' and to three statistics. A category that is added
 * or renamed needs the same key in both places. `lists` and `timeUnit` stand apart from this
 * pairing. In `categories` and `lists`, `v` repeats the key, and `bilingual` takes the Italian
 * text before the English one. A text has its meaning only within its list: 'duration' groups
 * sessions, but is a statistic of pageviews.
 */
export const analyticsLists = {
  categories: valueList({
    sessions: { v: 'sessions', n: bilingual('Dati sulle sessioni', 'Data about sessions') },
    users: { v: 'users', n: bilingual('Dati sugli utenti', 'Data about users') },
    events: {
      v: 'events',
      n: bilingual("Dati sulle interazioni dell'utente", 'Data about user interactions'),
    },
    pageviews: { v: 'pageviews', n: bilingual('Dati sulle pagine visitate', 'Data about pages visited') },
    exceptions: { v: 'exceptions', n: bilingual('Dati sulle eccezioni', 'Data about exceptions') },
    syncSessions: {
      v: 'syncSessions',
      n: bilingual('Dati sulle sessioni di sincronizzazione', 'Data about synchronisation sessions'),
    },
    completeSync: {
      v: 'completeSync',
      n: bilingual('Dati sulla sincronizzazione completa', 'Data about full synchronisation'),
    },
    diffSync: {
      v: 'diffSync',
      n: bilingual('Dati sulla sincronizzazione differenziale', 'Data about differential synchronisation'),
    },
    syncErrors: {
      v: 'syncErrors',
      n: bilingual('Dati sugli errori di sincronizzazione', 'Data about synchronisation errors'),
    },
  }),
  /** Lists that the statistics server keeps. */
  lists: valueList({
    apps: { v: 'apps', n: bilingual('Elenco delle applicazioni', 'List of applications') },
    browsers: { v: 'browsers', n: bilingual('Elenco dei browser', 'List of browsers') },
    os: { v: 'os', n: bilingual('Elenco dei sistemi operativi', 'List of operating systems') },
    countries: { v: 'countries', n: bilingual('Elenco dei paesi', 'List of countries') },
    languages: { v: 'languages', n: bilingual('Elenco delle lingue', 'List of languages') },
    customEvents: {
      v: 'customEvents',
      n: bilingual('Elenco degli eventi personalizzati', 'List of custom events'),
    },
  }),
  sessions: valueList({
    groupBy: named('duration', 'weeklyUsage'),
    statsType: named('newUsers', 'returningUsers', 'allUsers'),
  }),
  users: valueList({
    groupBy: named('place', 'os', 'osVersion', 'browser', 'lang', 'city'),
    statsType: named(
      'sessions',
      'sessionsPerUsers',
      'sessionsDuration',
      'interactionsPerPage',
      'interactionsPerMinute',
      'newUsers',
      'returningUsers',
      'allUsers',
      'pageviews',
      'exceptions',
      'customEvent',
    ),
  }),
  events: valueList({
    groupBy: named('view', 'properties'),
    statsType: named(
      'interactionsPerPage',
      'interactionsPerSession',
      'interactionsPerPageNewUsers',
      'interactionsPerPageReturningUsers',
      'interactionsPerSessionNewUsers',
      'interactionsPerSessionReturningUsers',
    ),
  }),
  pageviews: valueList({
    groupBy: named('view', 'navigationFlow'),
    statsType: named('duration', 'allUsers', 'newUsers', 'returningUsers', 'interactions'),
  }),
  exceptions: valueList({
    groupBy: named('type'),
    statsType: named(
      'totalExceptions',
      'sessions',
      'usersAffected',
      'newUsersAffected',
      'returningUsersAffected',
    ),
  }),
  syncSessions: valueList({
    groupBy: named('duration', 'networkType'),
    statsType: named('all', 'diff', 'complete', 'averageDuration'),
  }),
  completeSync: valueList({
    groupBy: named('class'),
    statsType: named(
      'recordsCount',
      'averageDuration',
      'averageRecordsCountPerSession',
      'averageSyncTimePerClass',
      'averageLoadingTimePerClass',
      'averageSavingTimePerClass',
    ),
  }),
  diffSync: valueList({
    groupBy: named('duration'),
    statsType: named('variationsCount', 'potentialVariationsCount', 'averageDuration'),
  }),
  syncErrors: valueList({ groupBy: named('type'), statsType: named('all', 'diff', 'complete') }),
  timeUnit: nameList('hour', 'day', 'week', 'month', 'dayHour', 'weekDay'),
}

/** A record in which each text stands under itself. */
function named<const Names extends readonly string[]>(...names: Names): { [Name in Names[number]]: Name } {
  // `Object.fromEntries` knows its keys only as strings, so the cast brings the literal names
  // back: `named('all', 'diff')` gives { all: 'all', diff: 'diff' }, and a misspelt key fails to
  // compile. The `const` type parameter keeps those literals without `as const` at each call. The
  // compiler doesn't compare the cast with the mapping, so both must change together. A text given
  // twice leaves one key, and no texts give an empty record. This must stay a function
  // declaration: `analyticsLists` calls it while the module loads, before this place is reached,
  // and a `const` arrow function would throw there.
  return Object.fromEntries(names.map((name) => [name, name])) as {
    [Name in Names[number]]: Name
  } & NamedTexts
}
