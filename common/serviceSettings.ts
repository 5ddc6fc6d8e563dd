// What this server knows of the services outside: where each answers and with which key. Only the cloud's processes
// hold all of it, as `application.services`; a page gets what it needs to load the services' own scripts.

import { readConnectorKeys } from './connectorProtocol'
import { checkedSetting, settingKinds } from './settingKinds'
import type { SettingKind } from './settingKinds'

/** One setting of the environment. */
interface ServiceSetting {
  variable: string
  /** The real service's address, where the setting is an address. Empty for one that is only asked when it is set. */
  address?: string
  /** The setting appears in no log and never leaves the cloud. */
  secret?: true
  /** What it must be, where not every text will do. */
  kind?: SettingKind
  /**
   * Pages get it too, as an app parameter of the same name. Its address may be a path of this server. They keep what they
   * were told, so that an empty text must tell them that a setting is gone. With "whenSet" they needn't know.
   */
  page?: true | 'whenSet'
}

const SETTINGS = {
  /** With "true" all towns use their test accounts, where a service has such accounts. */
  testAccounts: { variable: 'TEST_ACCOUNTS', kind: settingKinds.flag, page: true },
  stripeUrl: { variable: 'STRIPE_URL', address: 'https://api.stripe.com' },
  /** Pays where a call names no account of its own. */
  stripeKey: { variable: 'STRIPE_KEY', secret: true },
  /** The same account's key for pages: fields for cards that name no key of their own have it. */
  stripePublicKey: { variable: 'STRIPE_PUBLIC_KEY', page: true },
  stripeScriptUrl: {
    variable: 'STRIPE_SCRIPT_URL',
    address: 'https://js.stripe.com/endive/stripe.js',
    page: true,
  },
  sendGridUrl: { variable: 'SENDGRID_URL', address: 'https://api.sendgrid.com' },
  sendGridKey: { variable: 'SENDGRID_KEY', secret: true },
  /** Sends the mails that name no other key, ten seconds apart. */
  sendGridTestKey: { variable: 'SENDGRID_TEST_KEY', secret: true },
  twilioUrl: { variable: 'TWILIO_URL', address: 'https://api.twilio.com' },
  tookanUrl: { variable: 'TOOKAN_URL', address: 'https://api.tookanapp.com' },
  apnUrl: { variable: 'APN_URL', address: 'https://api.push.apple.com' },
  apnKey: { variable: 'APN_KEY', secret: true },
  apnKeyId: { variable: 'APN_KEY_ID' },
  apnTeamId: { variable: 'APN_TEAM_ID' },
  fcmUrl: { variable: 'FCM_URL', address: 'https://fcm.googleapis.com' },
  /** A service account, for apps that have none. */
  fcmKey: { variable: 'FCM_KEY', kind: settingKinds.serviceAccount, secret: true },
  /** Origins of further push services for browsers, parted by blanks. The known ones are always allowed. */
  webPushOrigins: { variable: 'WEB_PUSH_ORIGINS', kind: settingKinds.origins },
  /** A "mailto:" address for push services, where a sender names none of its own. */
  pushContact: { variable: 'PUSH_CONTACT', kind: settingKinds.contact, page: true },
  mapsScriptUrl: {
    variable: 'MAPS_SCRIPT_URL',
    address: 'https://maps.googleapis.com/maps/api/js',
    page: true,
  },
  gmapKey: { variable: 'MAPS_KEY', page: true },
  /** The loader of a chart service, for apps that show its charts. Without it no page may load such a script. */
  chartsScriptUrl: { variable: 'CHARTS_SCRIPT_URL', address: '', page: true },
  /** Shows people the way to a shop. */
  directionsUrl: { variable: 'DIRECTIONS_URL', address: 'https://www.google.com/maps', page: true },
  translateUrl: { variable: 'TRANSLATE_URL', address: 'https://translation.googleapis.com' },
  translateKey: { variable: 'TRANSLATE_KEY', secret: true },
  googleConsentUrl: {
    variable: 'GOOGLE_CONSENT_URL',
    address: 'https://accounts.google.com/o/oauth2/auth',
  },
  googleTokenUrl: { variable: 'GOOGLE_TOKEN_URL', address: 'https://oauth2.googleapis.com/token' },
  /** Documents and mailboxes. */
  googleApiUrl: { variable: 'GOOGLE_API_URL', address: 'https://www.googleapis.com' },
  googleScriptUrl: { variable: 'GOOGLE_SCRIPT_URL', address: 'https://script.googleapis.com' },
  facebookUrl: { variable: 'FACEBOOK_URL', address: 'https://graph.facebook.com' },
  facebookScriptUrl: {
    variable: 'FACEBOOK_SCRIPT_URL',
    address: 'https://connect.facebook.net/en_US/sdk.js',
    page: true,
  },
  /** Scripts with which pages of further apps sign people in. Without an address no page may load them. */
  appleScriptUrl: { variable: 'APPLE_SCRIPT_URL', address: '', page: 'whenSet' },
  linkedInScriptUrl: { variable: 'LINKEDIN_SCRIPT_URL', address: '', page: 'whenSet' },
  facebookSecret: { variable: 'FACEBOOK_SECRET', secret: true },
  /** The owner's statistics server. With an address, it gets who uses the app, when and how. */
  analyticsUrl: { variable: 'ANALYTICS_URL', kind: settingKinds.address },
  /** The application's name there. */
  analyticsApp: { variable: 'ANALYTICS_APP' },
  analyticsKey: { variable: 'ANALYTICS_KEY', secret: true },
  /** Hosts with their ports, parted by blanks. The cloud may fetch files from them although they aren't public. */
  privateHosts: { variable: 'PRIVATE_HOSTS', kind: settingKinds.hosts },
  /** Who sends the app's mails. */
  mailSender: { variable: 'MAIL_SENDER', kind: settingKinds.mail },
  /** Who is told, besides the town, of mails about orders that could not leave. Parted by blanks. */
  mailAlerts: { variable: 'MAIL_ALERTS', kind: settingKinds.mails },
  /** Who gets the mails about orders in place of customers, shops and towns. Parted by blanks. */
  mailTestRecipients: { variable: 'MAIL_TEST_RECIPIENTS', kind: settingKinds.mails },
  /** The address of the back office, the text of its link, and who runs the service: mails show them. */
  backOfficeUrl: { variable: 'BACK_OFFICE_URL', kind: settingKinds.address },
  backOfficeLabel: { variable: 'BACK_OFFICE_LABEL' },
  companyName: { variable: 'COMPANY_NAME' },
  /** Web sites of the product and of the firm that made the app, without their protocol. The app's page of information leads there. */
  productSite: { variable: 'PRODUCT_SITE', page: true },
  makerSite: { variable: 'MAKER_SITE', page: true },
  /** The key with which the cloud signs login keys and ciphers texts. */
  cipherKey: { variable: 'CIPHER_KEY', secret: true },
  /** Programs on other machines that may join as cloud connectors, as name:key, parted by blanks. */
  connectorKeys: { variable: 'CONNECTOR_KEYS', kind: settingKinds.namedKeys, secret: true },
  /** Opens the hidden options for testers. Without one they stay closed. */
  devOptionsPassword: { variable: 'DEV_OPTIONS_PASSWORD', secret: true },
} satisfies Record<string, ServiceSetting>

type ServiceSettingName = keyof typeof SETTINGS

/** Addresses have no final "/"; a key that isn't set is empty. */
export type ServiceSettings = Record<ServiceSettingName, string>

export type ServiceLosses = Readonly<Partial<Record<ServiceSettingName, string>>>

const ANY: SettingKind = { words: '', fits: () => true }

const ROWS = Object.entries(SETTINGS) as [ServiceSettingName, ServiceSetting][]

/** Fails with a message for whoever starts the server. */
export function readServiceSettings(environment: Record<string, string | undefined>): ServiceSettings {
  return Object.fromEntries(
    ROWS.map(([name, { variable, address, kind = ANY, secret, page }]) => {
      const text = checkedSetting(environment, variable, kind, secret)
      const isPath = page && /^\/[^/\\]/.test(text)
      const isAddress = Boolean(address || (address === '' && text)) && !isPath
      return [name, isAddress ? checkedAddress(variable, text || address!) : text]
    }),
  ) as ServiceSettings
}

/** What pages may know of the services. `origin`: the address under which pages reach this server. */
export function pageSettings(services: ServiceSettings, origin: string): Record<string, string> {
  const rows = ROWS.filter(([name, { page }]) => page === true || (page && services[name]))
  return Object.fromEntries(
    rows.map(([name, { address }]) => [
      name,
      address ? new URL(services[name], origin).href : services[name],
    ]),
  )
}

/** Sentences for whoever starts the server. `losses`: what the app has to do without as long as a setting is missing. */
export function missingServices(services: ServiceSettings, losses: ServiceLosses): string[] {
  return ROWS.filter(([name]) => losses[name] && !services[name]).map(
    ([name, { variable }]) => `Without the setting ${variable} ${losses[name]}`,
  )
}

/** Whether towns use their test accounts in place of those with which they really pay, send and deliver. */
export function usesTestAccounts({ testAccounts }: ServiceSettings): boolean {
  return testAccounts === 'true'
}

export function secretsOf(services: ServiceSettings): string[] {
  return ROWS.filter(([, { secret }]) => secret)
    .map(([name]) => services[name])
    .concat([...readConnectorKeys(services.connectorKeys).values()])
    .filter((secret) => secret !== '')
}

/** Whether keys may be sent there: each request carries them, so nobody else may listen on the way. */
export function isSafeAddress(url: URL): boolean {
  return url.protocol === 'https:' || (url.protocol === 'http:' && isOwnMachine(url.hostname))
}

function checkedAddress(variable: string, text: string): string {
  const url = URL.canParse(text) ? new URL(text) : null
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:')
    throw new Error(`The setting ${variable} is not the address of a service: ${text}`)
  if (!isSafeAddress(url))
    throw new Error(`The setting ${variable} must begin with https: only this machine may be asked over http`)
  return text.replace(/\/+$/, '')
}

function isOwnMachine(host: string): boolean {
  return host === 'localhost' || host === '[::1]' || /^127(\.\d+){3}$/.test(host)
}
