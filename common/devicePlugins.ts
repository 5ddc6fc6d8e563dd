// The device plugins that a session can call and what each of them does. The proxies are made from this table.

export interface PluginOperations {
  /** Operations that the plugin answers, each with the names of its parameters. */
  readonly answered: Readonly<Record<string, readonly string[]>>
  /** Operations that only send their call. */
  readonly sent: Readonly<Record<string, readonly string[]>>
  /** Answered operations that can't run while another call of the plugin waits. They are refused with these texts. */
  readonly busy?: Readonly<Record<string, string>>
  /** Operations with what the device keeps for its user. The guests of a shared session have no part in them. */
  readonly personal?: readonly string[]
}

/**
 * `as const` keeps each operation and parameter name as a literal type, and `satisfies` checks the
 * shape without widening it. The group is chosen for each plugin, not by the operation's name:
 * `enable` is answered in `stampa` but only sent in `ble`, and `update` is answered in `contacts`
 * but only sent in `notification`. An operation in `personal` also stands in one of the two
 * groups: in `preferences`, `fetch` is answered and `store` is sent. The type of `personal` is
 * plain strings, so the compiler accepts a misspelt name there; whoever renames an operation must
 * change both places.
 */
export const PLUGINS = {
  barcodeScanner: { answered: { scan: [] }, sent: {} },
  vibration: { answered: {}, sent: { vibrate: ['time'] } },
  camera: {
    answered: { saveImageToGallery: ['path'] },
    sent: {
      /** The picture arrives as the file of the plugin's `onUpload`. */
      getPicture: ['options'],
      getScreenshot: ['options'],
    },
  },
  accelerometer: {
    answered: { getCurrentAcceleration: [] },
    sent: { watchAcceleration: ['frequency'], clearWatch: [] },
  },
  compass: {
    answered: { getCurrentHeading: [] },
    sent: { watchHeading: ['frequency'], clearWatch: [] },
  },
  geolocation: {
    answered: { getCurrentPosition: ['options'] },
    sent: { watchPosition: ['options'], clearWatch: [] },
  },
  notification: {
    answered: {
      alert: ['message', 'title', 'buttonName'],
      confirm: ['message', 'title', 'buttonLabels'],
      prompt: ['message', 'title', 'buttonLabels', 'defaultText'],
      hasPermission: [],
      getMaxActions: [],
      /**
       * Gives the token to which `push` sends. Only Android needs the sender's id. A browser has no token unless `options` are
       * `{ keys: await notification.generateKeys() }`.
       */
      register: ['senderID', 'options'],
      getBadge: [],
    },
    sent: {
      beep: ['number'],
      schedule: ['notification'],
      update: ['notification'],
      clear: ['notification'],
      clearAll: [],
      cancel: ['notification'],
      cancelAll: [],
      setBadge: ['count'],
    },
    personal: ['hasPermission', 'register'],
  },
  statusBar: {
    answered: {},
    sent: { show: [], hide: [], setBackgroundColor: ['color'], overlaysWebView: ['status'] },
  },
  contacts: {
    answered: {
      find: ['filter', 'fieldsToReturn', 'fieldsToMatch'],
      create: ['info'],
      read: ['id'],
      update: ['id', 'info'],
      delete: ['id'],
    },
    sent: {},
  },
  nfc: { answered: { isAvailable: [] }, sent: { listen: ['type', 'options'], unListen: [] } },
  keyboard: {
    answered: { paste: [] },
    sent: { hide: [], hideViewAccessoryBar: ['hide'], copy: ['text'] },
  },
  backgroundLocation: {
    answered: {
      isLocationEnabled: [],
      getLocations: [],
      getValidLocations: [],
      getLogEntries: ['limit'],
    },
    sent: {
      start: [],
      stop: [],
      configure: ['options'],
      showAppSettings: [],
      showLocationSettings: [],
      deleteLocation: ['locationId'],
      deleteAllLocations: [],
    },
  },
  facebook: {
    answered: {
      login: ['permissions'],
      getLoginStatus: [],
      api: ['path', 'permissions'],
      init: ['appId', 'timeOut'],
    },
    sent: { logout: [], showDialog: ['options'] },
  },
  beacon: {
    answered: {
      getAuthorizationStatus: [],
      isAdvertisingAvailable: [],
      isAdvertising: [],
      isBluetoothEnabled: [],
      getMonitoredRegions: [],
      isRangingAvailable: [],
      getRangedRegions: [],
    },
    sent: {
      requestWhenInUseAuthorization: [],
      requestAlwaysAuthorization: [],
      startAdvertising: ['beacon'],
      stopAdvertising: [],
      enableBluetooth: [],
      disableBluetooth: [],
      startMonitoringForRegion: ['beacon'],
      stopMonitoringForRegion: ['beacon'],
      requestStateForRegion: ['beacon'],
      startRangingBeaconsInRegion: ['beacon'],
      stopRangingBeaconsInRegion: ['beacon'],
    },
  },
  sms: { answered: { send: ['number', 'message'], hasPermission: [] }, sent: {} },
  sqlite: {
    answered: {
      openDatabase: ['name'],
      deleteDatabase: ['name'],
      closeDatabase: ['id'],
      query: ['id', 'sql', 'params'],
      logGet: [],
    },
    sent: { logStart: [], logStop: [], logClear: [] },
  },
  haptic: { answered: {}, sent: { feedback: ['type', 'style'] } },
  media: {
    answered: {
      getCurrentPosition: ['src'],
      getDuration: ['src'],
      getRecordLevels: ['src'],
      remove: ['src'],
      size: ['src'],
      exists: ['src'],
      upload: ['src', 'options'],
      download: ['src', 'url', 'options'],
      initStorage: [],
      url: ['src'],
    },
    sent: {
      pause: ['src'],
      play: ['src', 'options'],
      release: ['src'],
      seekTo: ['src', 'milliseconds'],
      setVolume: ['src', 'volume'],
      stop: ['src'],
      startRecord: ['src', 'sampleRate'],
      pauseRecord: ['src'],
      resumeRecord: ['src'],
      stopRecord: ['src'],
    },
  },
  socialSharing: {
    answered: {
      shareWithOptions: ['options'],
      checkAvailability: ['scheme'],
      shareViaEmail: ['options'],
      canShareViaEmail: [],
    },
    sent: {},
  },
  calendar: {
    answered: {
      listCalendars: [],
      createCalendar: ['calendarName'],
      deleteCalendar: ['calendarName'],
      openCalendar: ['date'],
      hasPermission: ['read', 'write'],
      requestPermission: ['read', 'write'],
      listEventsInRange: ['startDate', 'endDate'],
      findAllEventsInNamedCalendar: ['calendarName'],
      createEvent: ['options'],
      findEvent: ['options'],
      deleteEvent: ['options'],
      modifyEvent: ['oldEvent', 'newEvent'],
    },
    sent: {},
  },
  touchid: {
    answered: {
      isAvailable: [],
      verify: ['key', 'message'],
      has: ['key'],
      delete: ['key'],
      save: ['key', 'password'],
    },
    sent: {},
    personal: ['verify', 'has', 'delete', 'save'],
  },
  speech: {
    answered: {
      isRecognitionAvailable: [],
      hasPermission: ['onlyMicrophone'],
      requestPermission: ['onlyMicrophone'],
      speak: ['msg'],
      startListening: ['options'],
      stopListening: [],
      getSupportedLanguages: [],
    },
    sent: { stopSpeak: [] },
  },
  preferences: {
    answered: {
      fetch: ['key'],
      isIgnoringBatteryOptimizations: [],
      isIgnoringDataSaver: [],
      ignoreBatteryOptimizations: [],
      displayOptimizationsMenu: [],
      displayDataSaverMenu: [],
    },
    sent: { show: [], store: ['key', 'value'] },
    personal: ['fetch', 'store'],
  },
  ble: {
    answered: {
      initialize: ['params'],
      getAdapterInfo: [],
      isInitialized: [],
      isEnabled: [],
      hasPermission: [],
      requestPermission: [],
      isLocationEnabled: [],
      requestLocation: [],
      startScan: ['params'],
      stopScan: [],
      retrieveConnected: ['params'],
      isScanning: [],
      connect: ['params'],
      reconnect: ['params'],
      disconnect: ['params'],
      close: ['params'],
      rssi: ['params'],
      mtu: ['params'],
      requestConnectionPriority: ['params'],
      wasConnected: ['params'],
      isConnected: ['params'],
      bond: ['params'],
      unbond: ['params'],
      isBonded: ['params'],
      discover: ['params'],
      services: ['params'],
      characteristics: ['params'],
      descriptors: ['params'],
      isDiscovered: ['params'],
      read: ['params'],
      subscribe: ['params'],
      unsubscribe: ['params'],
      write: ['params'],
      readDescriptor: ['params'],
      writeDescriptor: ['params'],
    },
    sent: { enable: [], disable: [] },
  },
  pdf: { answered: { fromURL: ['url', 'options'], fromData: ['html', 'options'] }, sent: {} },
  signInWithApple: { answered: { isAvailable: [], request: ['options'] }, sent: {} },
  stampa: {
    answered: {
      connect: ['uuid'],
      list: [],
      discover: [],
      write: ['data'],
      subscribe: ['data'],
      connectInsecure: ['uuid'],
      disconnect: [],
      available: [],
      read: [],
      readUntil: ['data'],
      unsubscribe: [],
      subscribeRawData: [],
      unsubscribeRawData: [],
      isConnected: [],
      isEnabled: [],
      readRSSI: [],
      showBluetoothSettings: [],
      enable: [],
      discoverUnpaired: [],
    },
    sent: {},
  },
} as const satisfies Record<string, PluginOperations>

/** A launcher that manages several apps. */
export const APP_MANAGER = {
  answered: {
    listApps: [],
    launchApp: ['name', 'visible', 'fullscreen'],
    stopApp: ['name', 'appToShow'],
    showApp: ['name', 'fullscreen'],
    hideApp: ['name'],
    installApp: ['url', 'version', 'name'],
    uninstallApp: ['name'],
    updateApp: ['url', 'name'],
  },
  sent: {},
  busy: {
    listApps: 'error: you are already listing the installed apps',
    launchApp: 'error: you can only launch one app at a time',
    stopApp: 'error: you can only stop one app at a time',
    showApp: 'error: you can only show one app at a time',
    hideApp: 'error: you can only hide one app at a time',
    installApp: 'error: you can only install one app at a time',
    uninstallApp: 'error: you can only uninstall one app at a time',
    updateApp: 'error: you can only install one app at a time',
  },
} as const satisfies PluginOperations

/** The cookies that the shell keeps for the app. */
export const LS_COOKIES = {
  answered: { getCookies: [] },
  sent: { setCookie: ['name', 'value', 'exdays'] },
  personal: ['getCookies', 'setCookie'],
  busy: { getCookies: 'error: you are already reading the cookies' },
} as const satisfies PluginOperations
