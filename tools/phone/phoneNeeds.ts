// What the device plugins of the launcher need in the projects for phones. A project only gets what its launcher offers: each
// package brings permissions with it, which the stores show to everybody.

import type manifest from '../../shell/package.json'

type Package = keyof typeof manifest.dependencies
export type PlistValue = string | boolean | readonly PlistValue[] | { readonly [key: string]: PlistValue }

export interface PhoneNeeds {
  packages?: readonly Package[]
  /** Permissions that the packages don't ask for by themselves. */
  android?: readonly string[]
  /** What Android hides from apps that don't name it. */
  androidServices?: readonly string[]
  /** How the user is asked on an iPhone, where an app that doesn't say it is ended, and what the app does in the background. */
  ios?: Readonly<Record<string, PlistValue>>
  /** What the maker of iPhones must allow the app. */
  entitlements?: Readonly<Record<string, PlistValue>>
}

export const EVERY_PROJECT: readonly Package[] = [
  '@capacitor/android',
  '@capacitor/app',
  '@capacitor/core',
  '@capacitor/device',
  '@capacitor/filesystem',
  '@capacitor/ios',
]

const MICROPHONE = { NSMicrophoneUsageDescription: 'To hear what you say' }
const POSITION = { NSLocationWhenInUseUsageDescription: 'To know where you are' }
const CALENDAR = 'To note your appointments'

/** By the names of the plugins in the launcher's configuration. */
export const PHONE_NEEDS: Readonly<Record<string, PhoneNeeds>> = {
  Accelerometer: { ios: { NSMotionUsageDescription: 'To feel how the phone moves' } },
  BackgroundLocation: {
    packages: ['@capgo/background-geolocation', 'capacitor-native-settings'],
    ios: {
      ...POSITION,
      NSLocationAlwaysAndWhenInUseUsageDescription: 'To know where you are while you use another app',
      UIBackgroundModes: ['location'],
    },
  },
  BarcodeScanner: {
    packages: ['@capacitor/barcode-scanner'],
    ios: { NSCameraUsageDescription: 'To read codes' },
  },
  Beacon: { packages: ['@capacitor-community/bluetooth-le'] },
  Ble: {
    packages: ['@capacitor-community/bluetooth-le'],
    ios: { NSBluetoothAlwaysUsageDescription: 'To talk to devices nearby' },
  },
  Calendar: {
    packages: ['@ebarooni/capacitor-calendar'],
    android: ['READ_CALENDAR', 'WRITE_CALENDAR'],
    ios: {
      NSCalendarsUsageDescription: CALENDAR,
      NSCalendarsFullAccessUsageDescription: CALENDAR,
      NSCalendarsWriteOnlyAccessUsageDescription: CALENDAR,
    },
  },
  /** Not a plugin: pages take sound and picture by themselves, where the launcher may. */
  Calls: {
    android: ['CAMERA', 'RECORD_AUDIO', 'MODIFY_AUDIO_SETTINGS'],
    ios: {
      NSMicrophoneUsageDescription: 'To let people you call hear you',
      NSCameraUsageDescription: 'To let people you call see you',
    },
  },
  Camera: {
    packages: [
      '@capacitor/camera',
      '@capacitor/file-transfer',
      '@capacitor-community/media',
      '@capawesome/capacitor-screenshot',
    ],
    ios: {
      NSCameraUsageDescription: 'To take pictures',
      NSPhotoLibraryUsageDescription: 'To let you choose pictures',
      NSPhotoLibraryAddUsageDescription: 'To save your pictures',
    },
  },
  Compass: { packages: ['@capgo/capacitor-compass'], ios: POSITION },
  Contacts: {
    packages: ['@capacitor-community/contacts', '@capgo/capacitor-contacts'],
    android: ['READ_CONTACTS', 'WRITE_CONTACTS'],
    ios: { NSContactsUsageDescription: 'To find your contacts' },
  },
  Device: { packages: ['@capacitor/screen-orientation', '@capacitor-community/keep-awake'] },
  Facebook: {
    packages: ['@capgo/capacitor-social-login'],
    ios: { NSUserTrackingUsageDescription: 'To sign you in with Facebook' },
  },
  Geolocation: {
    packages: ['@capacitor/geolocation'],
    android: ['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION'],
    ios: POSITION,
  },
  Haptic: { packages: ['@capacitor/haptics'] },
  Inappbrowser: { packages: ['@capacitor/browser', '@capacitor/app-launcher', '@capacitor/file-viewer'] },
  Keyboard: { packages: ['@capacitor/keyboard', '@capacitor/clipboard'] },
  Media: { android: ['RECORD_AUDIO', 'MODIFY_AUDIO_SETTINGS'], ios: MICROPHONE },
  Nfc: {
    packages: ['@capgo/capacitor-nfc'],
    ios: { NFCReaderUsageDescription: 'To read tags' },
    entitlements: { 'com.apple.developer.nfc.readersession.formats': ['TAG'] },
  },
  Notification: {
    packages: [
      '@capacitor/local-notifications',
      '@capacitor/push-notifications',
      '@capawesome/capacitor-badge',
    ],
    // Xcode makes it "production" in what goes to the store.
    entitlements: { 'aps-environment': 'development' },
  },
  Preferences: {
    packages: [
      '@capacitor/preferences',
      '@capawesome-team/capacitor-android-battery-optimization',
      'capacitor-native-settings',
    ],
  },
  SignInWithApple: {
    packages: ['@capgo/capacitor-social-login'],
    entitlements: { 'com.apple.developer.applesignin': ['Default'] },
  },
  Sms: { packages: ['@capacitor/app-launcher'] },
  SocialSharing: { packages: ['@capacitor/share', '@capacitor/app-launcher'] },
  Speech: {
    packages: ['@capacitor-community/text-to-speech', '@capgo/capacitor-speech-recognition'],
    androidServices: ['android.speech.RecognitionService'],
    ios: { ...MICROPHONE, NSSpeechRecognitionUsageDescription: 'To write down what you say' },
  },
  StatusBar: { packages: ['@capacitor/status-bar'] },
  Touchid: {
    packages: ['@capgo/capacitor-native-biometric'],
    ios: { NSFaceIDUsageDescription: 'To open your passwords' },
  },
  Vibration: { packages: ['@capacitor/haptics'] },
}
