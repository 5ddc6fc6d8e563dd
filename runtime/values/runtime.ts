// The value lists of the runtime's own classes. Each class has one record.

import { bilingual, nameList, valueList } from './valueList'

export const deviceLists = {
  orientation: nameList('horizontal', 'vertical'),
  deviceType: nameList('none', 'desktop', 'smartphone', 'tablet'),
}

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

export const dataMapLists = {
  /** How a filter compares texts. */
  likeTypes: valueList({
    noLike: { v: 0, n: bilingual('Confronta con "=" invece di like', 'Compares with "=" instead of like') },
    equals: { v: 1, n: bilingual('campo like valore', 'field like value') },
    startsWith: { v: 2, n: bilingual('campo like valore%', 'field like value%') },
    contains: { v: 3, n: bilingual('campo like %valore%', 'field like %value%') },
  }),
  dataPagingModes: valueList({
    none: { v: 0, n: bilingual('Paginazione disattivata', 'Paging is off') },
    offset: { v: 1, n: bilingual("Pagina con l'operatore offset", 'Pages with the offset operator') },
    keyset: {
      v: 2,
      n: bilingual(
        'Pagina filtrando sulla chiave: la mappa dati deve essere ordinata',
        'Pages by a filter on the key: the data map must be ordered',
      ),
    },
  }),
  /** Where an error of a data map comes from. */
  errorSources: valueList({
    load: { v: 'load', n: bilingual('Errore durante il caricamento', 'Error while loading') },
    save: { v: 'save', n: bilingual('Errore durante il salvataggio', 'Error while saving') },
    validation: {
      v: 'validation',
      n: bilingual('Errore impostato su una riga con setError', 'Error set on a row with setError'),
    },
  }),
}

export const documentLists = {
  loadTypes: valueList({
    load: { v: 0, n: bilingual('Caricamento di un documento', 'Loading one document') },
    loadChildCollection: {
      v: 1,
      n: bilingual(
        'Caricamento di una collezione figlia di un documento',
        'Loading a child collection of a document',
      ),
    },
    loadCollection: {
      v: 2,
      n: bilingual('Caricamento di una collezione di documenti', 'Loading a collection of documents'),
    },
  }),
  validationReasons: valueList({
    change: {
      v: 'change',
      n: bilingual(
        "Dopo la modifica di una proprietà dall'interfaccia",
        'After a change of a property from the user interface',
      ),
    },
    save: { v: 'save', n: bilingual('Prima del salvataggio', 'Before a save') },
    sync: { v: 'sync', n: bilingual('Durante la sincronizzazione', 'During synchronisation') },
  }),
  savePhases: valueList({
    beforeSave: { v: 'beforeSave', n: bilingual('Fase preliminare', 'Preliminary phase') },
    inserting: { v: 'inserting', n: bilingual('Fase di inserimento', 'Insertion phase') },
    updating: { v: 'updating', n: bilingual('Fase di aggiornamento', 'Update phase') },
    deleting: { v: 'deleting', n: bilingual('Fase di cancellazione', 'Deletion phase') },
    afterSave: { v: 'afterSave', n: bilingual('Fase conclusiva', 'Concluding phase') },
  }),
}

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

export const fileLists = {
  fileEncoding: valueList({
    binary: 'null',
    utf8: 'utf-8',
    ascii: 'ascii',
    ucs2: 'ucs2',
    base64: 'base64',
  }),
}

export const syncLists = {
  autoConnectTypes: valueList({
    alwaysConnected: {
      v: 1,
      n: bilingual(
        "Connesso dall'avvio della sessione; dopo una disconnessione riprova a intervalli crescenti",
        "Connected from the session's start; after a disconnection tries again at growing intervals",
      ),
    },
    automatic: {
      v: 2,
      n: bilingual(
        "Si connette all'invio di un messaggio e resta aperto per la durata autoDisconnectTimeout",
        'Connects when a message is sent and stays open for the time of autoDisconnectTimeout',
      ),
    },
    manual: {
      v: 3,
      n: bilingual(
        'Si connette solo con connect, poi resta aperto come in modalità automatica',
        'Connects only with connect, then stays open as in the automatic mode',
      ),
    },
  }),
  statusTypes: valueList({
    disconnected: { v: 'disconnected', n: bilingual('Chiuso', 'Closed') },
    connecting: {
      v: 'connecting',
      n: bilingual('Ancora chiuso, connessione in corso', 'Still closed, with an attempt under way'),
    },
    connected: { v: 'connected', n: bilingual('Aperto', 'Open') },
    disconnecting: {
      v: 'disconnecting',
      n: bilingual('Ancora aperto, disconnessione in corso', 'Still open, with a disconnection under way'),
    },
  }),
}

export const syncPluginLists = { logLevels: nameList('disabled', 'complete', 'verbose') }

export const syncLogLists = { messageTypes: nameList('log', 'warn', 'error') }

export const webApiEndpointLists = {
  actionTypes: nameList(
    'saveDocument',
    'loadDocument',
    'loadCollection',
    'loadChildCollection',
    'callMethod',
  ),
}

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

export const cameraLists = {
  sourceType: valueList({
    camera: { v: 'camera', n: bilingual('Fotocamera', 'Camera') },
    photoLibrary: { v: 'photolibrary', n: bilingual('Libreria di foto', 'Photo library') },
    savedPhotoAlbum: { v: 'savedphotoalbum', n: bilingual('Album delle foto salvate', 'Saved photo album') },
  }),
}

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
