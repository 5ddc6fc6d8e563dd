// What the sample app is called, how it looks until it runs, and the launcher in which phones have it. Tools read this.

import type { ServedApp } from '../../tools/servedApp'

export const served: Partial<ServedApp> = {
  name: 'La Bottega',
  shortName: 'Bottega',
  language: 'it',
  colour: '#2f5d50',
  launcher: {
    name: 'Bottega',
    version: '1.0.0',
    applicationId: 'com.example.bottega',
    scheme: 'bottega',
    languages: ['it'],
    otherApps: [],
    app: { title: 'La Bottega', header: 'La Bottega' },
    allowsOlder: false,
    plugins: ['SplashScreen', 'StatusBar', 'Keyboard', 'Device', 'Camera', 'Calls', 'Sqlite'],
  },
}
