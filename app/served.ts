// What is this app's own where it is built, served and tried out: its name and look, its files, and the invented town.

import type { ServedApp } from '../tools/servedApp'
import { TOWN_TIME_ZONE } from './library/dates'
import { resMap } from './resMap'
import { checkLauncher } from './served/checkLauncher'
import { LAUNCHER } from './served/town/tenant'
import { definition } from './tables/definition'

/**
 * Gathers in one object what the tools that build, serve and try out the app must know of it.
 * Plain values give its name, look, fonts and launcher, while functions write its files and check
 * or fill its database. The heavier modules are imported inside those functions, so reading this
 * object doesn't load them. The losses tell in words what stops working when a setting is missing,
 * and the two patterns at the end choose source files by their path.
 */
export const served: Partial<ServedApp> = {
  name: 'Consegne in città',
  shortName: 'Consegne',
  language: 'it',
  colour: '#1e1e1e',
  icons: { folder: 'app/served/icons', ground: '#ffc700' },
  renewal: {
    title: 'Torniamo subito',
    text: 'Stiamo aggiornando l’app. Questa pagina si riapre da sola tra un minuto.',
  },
  ids: {
    edition: 'vyk',
    id: 'q2VtwUH7TJqYvF0sK1u3bQ==',
    name: 'VYK',
    forkID: '5c1f8a52-7d0e-4b9a-9f63-2e8b1c4d7a90',
    forkChainID: '0b7e3d16-94c2-4f58-a1de-6f2a9c5b8e37',
    projectID: 'e48d2b71-3a6f-4c05-8b92-d17c5f0a6e24',
    branch: 'master',
  },
  timeZone: TOWN_TIME_ZONE,
  fonts: [
    ...[400, 600, 700].map((weight) => `../resources/montserrat-basic-${weight}-normal.woff2`),
    resMap.get('icomoon-woff')!,
    'ionic/ionicons-common.woff2',
  ],
  // Its icons are all in the fonts above.
  kept: [],
  // Imported only when the files are written, so a server that merely reads the settings doesn't
  // need this module.
  writeFiles: async (folder) => (await import('./served/resources')).writeResources(folder),
  // Must run after the page and the sheets of the widgets have been written, because it reads them
  // from the same folder.
  writeFirstPages: async (folder) => (await import('./served/firstPages')).writeFirstPages(folder),
  launcher: {
    name: 'Brisella',
    version: '1.0.0',
    applicationId: 'it.norbex.brisella',
    scheme: 'brisella',
    languages: ['it', 'en'],
    otherApps: [],
    reasons: {
      NSCameraUsageDescription: 'Per le tue foto',
      NSLocationWhenInUseUsageDescription: 'Per trovare il tuo indirizzo',
      NSPhotoLibraryAddUsageDescription: 'Per salvare le tue foto',
      NSPhotoLibraryUsageDescription: 'Per scegliere le tue foto',
      NSUserTrackingUsageDescription: 'Per accedere con Facebook',
    },
    app: { title: 'VYK', header: 'NORBEX srl' },
    allowsOlder: false,
    plugins: [
      'SplashScreen',
      'Keyboard',
      'Device',
      'Compass',
      'Inappbrowser',
      'Geolocation',
      'StatusBar',
      'Camera',
      'Shelldriverhandler',
      'Notification',
      'Stripe',
      'Lscookies',
      'Facebook',
      'Sqlite',
      'SocialSharing',
    ],
  },
  database: {
    tables: definition,
    check: checkLauncher,
    // The invented visitors are loaded only when a database is to be filled. The check above is
    // imported at the top instead, as it is small and needs little.
    fill: async (url, place) => (await import('./served/town/visitors')).welcomeVisitors(url, place),
  },
  losses: {
    sendGridKey: 'no mail leaves: shops are not told of orders, and nobody gets a forgotten password',
    gmapKey: 'nobody can register, and so nobody can order: that needs an address from the map',
    mailSender: 'mails have no sender, and the mail service refuses them',
  },
  trialSettings: { LAUNCHER_ID: LAUNCHER, PRODUCT_SITE: 'lunaverde.test', MAKER_SITE: 'zentaro.test' },
  readAtStart: /^app\/(tables|mail|resMap|resourceIcons|screens\/catalogue\/homeLook\.ts)/,
  readOnCloud: /\/homeRows\.ts$/,
}
