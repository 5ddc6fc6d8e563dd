// The value lists of the runtime's own classes. Each class has one record.

import { bilingual, nameList, valueList, withNotes } from './valueList'

/**
 * Both lists consist of bare names, without a description in either language.
 */
export const deviceLists = {
  orientation: nameList('horizontal', 'vertical'),
  deviceType: nameList('none', 'desktop', 'smartphone', 'tablet'),
}

/**
 * Corners are one lower-case word with the vertical side first, "topleft". The relative position
 * knows just the four sides, so a value of `popupPosition` such as "center" has no counterpart
 * there.
 */
export const viewLists = {
  showModes: nameList('normal', 'popup'),
  popupPosition: nameList(
    'center',
    'top',
    'right',
    'bottom',
    'left',
    'topleft',
    'topright',
    'bottomleft',
    'bottomright',
  ),
  popupRelativePosition: nameList('top', 'right', 'bottom', 'left'),
}

/**
 * Zero is a real choice in `likeTypes` and `dataPagingModes`, so a test for truthiness would take
 * `noLike` or `none` for a missing value. `noLike` and `equals` differ in the operator: a % within
 * the value is a plain character for =, but a wildcard for like. Paging by key needs an ordered
 * data map, because a filter can only go on after the last key if the order is fixed. The texts
 * put names of members between @- and -@, the same in both languages.
 */
export const dataMapLists = {
  /** How a filter compares texts. */
  likeTypes: valueList({
    noLike: {
      v: 0,
      n: bilingual(
        "Non usare l'operatore like, ma l'operatore =",
        'Do not use the like operator, but the = operator',
      ),
    },
    equals: { v: 1, n: likeForm('campo like valore', 'field like value') },
    startsWith: { v: 2, n: likeForm('campo like valore%', 'field like value%') },
    contains: { v: 3, n: likeForm('campo like %valore%', 'field like %value%') },
  }),
  dataPagingModes: valueList({
    none: { v: 0, n: bilingual('Paginazione disabilitata.', 'Pagination disabled.') },
    offset: {
      v: 1,
      n: bilingual('Paginazione con operatore offset.', 'Pagination with offset operator.'),
    },
    keyset: {
      v: 2,
      n: bilingual(
        withNotes('Paginazione con filtro per chiave.', 'Richiede che la datamap sia ordinata.'),
        withNotes('Pagination with filter by key.', 'Requires that the datamap be ordered.'),
      ),
    },
  }),
  /** Where an error of a data map comes from. */
  errorSources: valueList({
    load: {
      v: 'load',
      n: bilingual('Errore avvenuto durante il caricamento', 'Error occurred during loading'),
    },
    save: {
      v: 'save',
      n: bilingual('Errore avvenuto durante il salvataggio', 'Error occurred during saving'),
    },
    validation: {
      v: 'validation',
      n: bilingual(
        'Errore impostato su una riga tramite il metodo @-setError-@',
        'Error set on a row using the @-setError-@ method',
      ),
    },
  }),
}

/**
 * `loadTypes` has numbers from 0, so `load` is falsy. The other two lists repeat the key as their
 * value, and both have to be changed together to stay alike. Among the phases, `beforeSave` and
 * `afterSave` frame the three that name the kind of change.
 */
export const documentLists = {
  loadTypes: valueList({
    load: {
      v: 0,
      n: bilingual("Caricamento di un'istanza di documento.", 'Loading of a document instance.'),
    },
    loadChildCollection: {
      v: 1,
      n: bilingual(
        'Caricamento di una collection figlia del documento.',
        'Loading of a child collection of the document.',
      ),
    },
    loadCollection: {
      v: 2,
      n: bilingual('Caricamento di una collection di documenti.', 'Loading of a collection of documents.'),
    },
  }),
  validationReasons: valueList({
    change: {
      v: 'change',
      n: bilingual(
        'Validazione a seguito della variazione da interfaccia utente di una proprietà del documento.',
        'Validation following a change to a document property from the user interface.',
      ),
    },
    save: {
      v: 'save',
      n: bilingual(
        'Validazione precedente al salvataggio del documento.',
        'Validation before the document save.',
      ),
    },
    sync: {
      v: 'sync',
      n: bilingual('Validazione durante la sincronizzazione.', 'Validation during synchronization.'),
    },
  }),
  savePhases: valueList({
    beforeSave: { v: 'beforeSave', n: bilingual('Fase preliminare.', 'Preliminary phase.') },
    inserting: { v: 'inserting', n: bilingual('Fase di inserimento.', 'Insertion phase.') },
    updating: { v: 'updating', n: bilingual('Fase di aggiornamento.', 'Update phase.') },
    deleting: { v: 'deleting', n: bilingual('Fase di cancellazione.', 'Deletion phase.') },
    afterSave: { v: 'afterSave', n: bilingual('Fase conclusiva.', 'Concluding phase.') },
  }),
}

/**
 * That `permanent` is the default and `resource` can't be written is said in the descriptions
 * alone. The entries hold no flag for it, so code that handles files has to know these rules
 * itself.
 */
export const fsLists = {
  /** Kinds of places for files. */
  internalType: valueList({
    permanent: { v: 'permanent', n: bilingual('Permanente (predefinito)', 'Permanent (the default)') },
    temp: { v: 'temp', n: bilingual('Temporaneo', 'Temporary') },
    resource: {
      v: 'resource',
      n: bilingual(
        'Risorsa: sola lettura, contiene le risorse del progetto',
        'Resource: read-only, holds the resources of the project',
      ),
    },
    private: {
      v: 'private',
      n: bilingual(
        "Privato: non raggiungibile dall'esterno, un browser non può scaricarlo",
        'Private: out of reach from outside, no browser can download it',
      ),
    },
  }),
}

/**
 * Keys and values differ here: `utf8` stands for "utf-8", and the value of `binary` is the text
 * "null", which is truthy and not equal to null.
 */
export const fileLists = {
  fileEncoding: valueList({
    binary: 'null',
    utf8: 'utf-8',
    ascii: 'ascii',
    ucs2: 'ucs2',
    base64: 'base64',
  }),
}

/**
 * The numbers of `autoConnectTypes` start at 1, unlike the lists that have a 0. The timeout
 * matters to `automatic` and `manual`; `alwaysConnected` tries again instead. Of the four states
 * two are open, `connected` and `disconnecting`, and two are closed, so "not disconnected" doesn't
 * mean open: `connecting` would count as well. Notes are joined to their headline for each
 * language first, and `bilingual` then takes the two results.
 */
export const syncLists = {
  autoConnectTypes: valueList({
    alwaysConnected: {
      v: 1,
      n: bilingual(
        withNotes(
          'Sempre connesso.',
          "La connessione si apre all'avvio della sessione; dopo una disconnessione si riprova a intervalli crescenti.",
        ),
        withNotes(
          'Always connected.',
          "The connection opens at the session's start; after a disconnection it is tried again at growing intervals.",
        ),
      ),
    },
    automatic: {
      v: 2,
      n: bilingual(
        withNotes(
          'Connessione al bisogno.',
          "La connessione si apre all'invio di un messaggio e poi resta aperta per @-Sync.autoDisconnectTimeout-@.",
        ),
        withNotes(
          'Connect as needed.',
          'The connection opens when a message is sent, and then stays open for @-Sync.autoDisconnectTimeout-@.',
        ),
      ),
    },
    manual: {
      v: 3,
      n: bilingual(
        withNotes(
          'Connessione manuale.',
          'La connessione si apre solo con @-Sync.connect-@ e resta aperta per @-Sync.autoDisconnectTimeout-@ dopo ogni messaggio.',
        ),
        withNotes(
          'Manual connection.',
          'The connection only opens with @-Sync.connect-@, and stays open for @-Sync.autoDisconnectTimeout-@ after each message.',
        ),
      ),
    },
  }),
  statusTypes: valueList({
    disconnected: {
      v: 'disconnected',
      n: bilingual('La connessione è chiusa.', 'The connection is closed.'),
    },
    connecting: {
      v: 'connecting',
      n: bilingual(
        'La connessione è ancora chiusa, ma è in corso un tentativo di connessione.',
        'The connection is still closed, but an attempt to connect is in progress.',
      ),
    },
    connected: { v: 'connected', n: bilingual('La connessione è aperta.', 'The connection is open.') },
    disconnecting: {
      v: 'disconnecting',
      n: bilingual(
        'La connessione è ancora aperta, ma è in corso la disconnessione.',
        'The connection is still open, but disconnection is in progress.',
      ),
    },
  }),
}

/**
 * Switching the log off is a level of its own, not the lack of one.
 */
export const syncPluginLists = { logLevels: nameList('disabled', 'complete', 'verbose') }

/**
 * The names are also those of the methods of `console`.
 */
export const syncLogLists = { messageTypes: nameList('log', 'warn', 'error') }

/**
 * Holds the same five actions as `webApiServiceLists`, but in another order, so a position in one
 * list says nothing about the other. An action meant for both has to be added twice.
 */
export const webApiEndpointLists = {
  actionTypes: nameList(
    'saveDocument',
    'loadDocument',
    'loadCollection',
    'loadChildCollection',
    'callMethod',
  ),
}

export const webApiServiceLists = {
  actionTypes: nameList(
    'loadDocument',
    'loadCollection',
    'saveDocument',
    'loadChildCollection',
    'callMethod',
  ),
}

/**
 * Keys are written as people know the formats, values in lower case: `A4` gives "a4". Comparing a
 * setting with the key instead of the value would fail. The value for `JPEG` is "jpeg", not "jpg".
 */
export const htmlConverterLists = {
  fileTypes: valueList({ PDF: 'pdf', PNG: 'png', JPEG: 'jpeg' }),
  pageFormats: valueList({
    Letter: 'letter',
    Legal: 'legal',
    Tabloid: 'tabloid',
    Ledger: 'ledger',
    A0: 'a0',
    A1: 'a1',
    A2: 'a2',
    A3: 'a3',
    A4: 'a4',
    A5: 'a5',
    A6: 'a6',
  }),
}

/**
 * The values are all lower case while the keys are in camel case, so `photoLibrary` is stored as
 * "photolibrary" and a key can't stand in for its value.
 */
export const cameraLists = {
  sourceType: valueList({
    camera: { v: 'camera', n: bilingual('Fotocamera', 'Camera') },
    photoLibrary: { v: 'photolibrary', n: bilingual('Libreria di foto', 'Photo library') },
    savedPhotoAlbum: { v: 'savedphotoalbum', n: bilingual('Album delle foto salvate', 'Saved photo album') },
  }),
}

/**
 * The codes are those of `DataType` in `convert.ts`, one name for each of its members. No type
 * ties the two together here, so a new code has to be added in both places. Short codes are easily
 * confused: "d" is a decimal, "da" a date and "dt" a date with its time.
 */
export const databaseLists = {
  DataTypes: valueList({
    INT: 'i',
    FLOAT: 'f',
    DECIMAL: 'd',
    VARCHAR: 'vc',
    CHAR: 'c',
    BLOB: 'bl',
    CLOB: 'cl',
    BOOL: 'b',
    DATE: 'da',
    TIME: 'ti',
    DATETIME: 'dt',
    UUID: 'id',
    AUTOINCR: 'ai',
    JSON: 'j',
  }),
  DriverTypes: nameList('WebSQL', 'Native', 'None'),
}

/**
 * Has to stay a function declaration: `dataMapLists` calls it further up while the module loads,
 * which works only because declarations are hoisted. A constant with an arrow function would throw
 * there.
 */
function likeForm(italian: string, english: string): string {
  // Italian comes first. Both arguments are plain strings, so the compiler wouldn't notice a swap.
  // For `startsWith` the English text ends in "field like value%", quotes included.
  return bilingual(
    `Usare l'operatore like nella forma "${italian}"`,
    `Use the like operator in the format "${english}"`,
  )
}
