// What the launcher of this app is called, and which device plugins it offers to the app.

export const LAUNCHER = {
  name: 'Brisella',
  version: '1.0.0',
  /** Its name in the phones' stores. */
  applicationId: 'it.norbex.brisella',
  /** Addresses like "brisella://VYK" open the app. */
  scheme: 'brisella',
  app: { title: 'VYK', header: 'NORBEX srl' },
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
}
