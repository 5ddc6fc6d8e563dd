// What the launcher of this app is called, and which device plugins it offers to the app.

export const LAUNCHER = {
  name: 'Brisella',
  version: '1.0.0',
  /** Its name in the phones' stores. */
  applicationId: 'it.norbex.brisella',
  /** Addresses like "brisella://VYK" open the app. */
  scheme: 'brisella',
  /** An iPhone uses no others in the app: neither for its own buttons, nor when it tells pages what its user reads. */
  languages: ['it', 'en'],
  /**
   * Other apps for which `socialSharing.checkAvailability` asks, by their schemes, such as "whatsapp". Phones say of all others that
   * they aren't there.
   */
  otherApps: [] as string[],
  app: { title: 'VYK', header: 'NORBEX srl' },
  /**
   * Whether phones install a version that was built before theirs. Without it, nobody can bring back one with a known fault.
   * Whoever wants to go back builds the old sources anew.
   */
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
}
