// The launcher's account: signs people up and in at the account service, and gets the list of their apps from there.

import type { AppConfig } from '../../common/launcher'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import { Device } from '@capacitor/device'
import { inBackground } from './background'
import type { Launcher } from './launcher'
import { postForm } from './requests'
import { forget, store, storedJson } from './storage'

/** What the account service has answered at the last login. */
export interface Profile {
  username?: string
  /** Stands for the password at later logins. */
  autk?: string
  apps?: readonly AppConfig[]
  developerMode?: boolean
}

export interface LoginData {
  username: string
  password?: string
  email?: string
  /** The profile outlives the launcher's end. */
  keep: boolean
}

/** Why a command has failed, and which field of the form it concerns. */
export interface Refusal {
  field: string
  text: string
}

type Command = 'Signup' | 'Login' | 'Recover' | 'Terms' | 'Install'

const NO_ANSWER = 'Request error'
const NOT_READABLE = 'Response error'

export class Account {
  profile: Profile | undefined
  login: LoginData | undefined

  constructor(private readonly launcher: Launcher) {}

  start(): void {
    const { eacLoginCmd, eacLogin } = this.launcher.configuration
    const kept = storedJson('profile')
    this.profile = isRecord(kept) ? kept : undefined
    // Such a launcher has one account for everybody.
    if (!this.profile && eacLoginCmd && !eacLogin) this.profile = { username: 'username' }
    if (!this.profile) return
    this.launcher.pages.showApps()
    this.offerDevelopment()
    // The page of the connection comes next.
    if (!this.launcher.development.reconnects) inBackground(this.refresh())
  }

  /** Asks the service for the present apps. The user stays on his page, and a failure changes nothing. */
  async refresh(waits = false): Promise<void> {
    if (!this.profile) return
    const { username = '' } = this.profile
    this.login ??= { username, keep: true }
    const refusal = await this.signIn(this.login, waits)
    if (refusal) return
    await this.takeApps()
    if (this.launcher.pages.page === 'apps') this.launcher.pages.showApps()
  }

  async signUp({ username, password = '', email = '' }: LoginData): Promise<Refusal | undefined> {
    const answer = await this.ask('Signup', { username, password, email }, true)
    return refusalOf(answer, 'signup-username')
  }

  async signIn(data: LoginData, waits: boolean): Promise<Refusal | undefined> {
    const { username, password = '', keep } = data
    const before = this.login
    const token = this.profile?.autk
    const answer = await this.ask('Login', { username, password, ...(token && { autk: token }) }, waits)
    const refusal = refusalOf(answer, 'login-username')
    if (refusal) return refusal
    // Whoever has signed out meanwhile stays so, and whoever has signed in then isn't replaced.
    if (before && before !== this.login) return { field: '', text: NO_ANSWER }
    this.login = data
    this.setProfile({ ...(answer as Profile), username }, keep)
    return undefined
  }

  /** Has a new password sent. Gives what the service says about it. */
  async recover(username: string): Promise<{ refusal?: Refusal; message?: string }> {
    const answer = await this.ask('Recover', { username }, true)
    const refusal = refusalOf(answer, 'recover-user')
    return refusal ? { refusal } : { message: textOf(answer, 'message') }
  }

  async terms(): Promise<string | undefined> {
    const answer = this.launcher.configuration.eacTermsCmd ? await this.ask('Terms', {}, true) : undefined
    return typeof answer === 'string' && answer !== NO_ANSWER ? answer : undefined
  }

  /** The app that a link stands for. */
  async findApp(parameters: Readonly<Record<string, string | undefined>>): Promise<AppConfig | undefined> {
    const given = Object.entries(parameters).map(([name, value = '']) => [name, value])
    const answer = await this.ask('Install', Object.fromEntries(given) as Record<string, string>, true)
    if (isRecord(answer) && !answer.error) return answer as unknown as AppConfig
    console.warn('The link stands for no app:', isRecord(answer) ? answer.error : answer)
    return undefined
  }

  signOut(): void {
    this.login = undefined
    this.setProfile(undefined, false)
  }

  /** The list of the profile is complete: other apps leave the launcher's list. */
  async takeApps(): Promise<void> {
    const { configuration } = this.launcher
    await this.launcher.takeRecords(this.profile?.apps ?? [], configuration.eacLoginCmd!, true)
    this.offerDevelopment()
  }

  private offerDevelopment(): void {
    if (this.profile?.developerMode !== undefined)
      this.launcher.controls.offerDevelopment(this.profile.developerMode)
  }

  private setProfile(profile: Profile | undefined, keep: boolean): void {
    this.profile = profile
    if (profile && keep) store('profile', profile)
    else forget('profile')
  }

  /** Gives the service's answer, or the text of what went wrong. */
  private async ask(command: Command, fields: Record<string, string>, waits: boolean): Promise<unknown> {
    const { configuration, pages, plugins } = this.launcher
    const address = configuration[`eac${command}Cmd`]
    if (!address) return NO_ANSWER
    if (waits) pages.showWait()
    try {
      const device = plugins.has('Device') && { deviceid: (await Device.getId()).identifier }
      return await postForm(address, { ...fields, ...device, launcherid: configuration.launcherID })
    } catch {
      return NO_ANSWER
    } finally {
      pages.hideWait()
    }
  }
}

function refusalOf(answer: unknown, field: string): Refusal | undefined {
  if (!isRecord(answer)) return { field, text: answer === NO_ANSWER ? NO_ANSWER : NOT_READABLE }
  return answer.error ? { field: textOf(answer, 'field') ?? '', text: plainText(answer.error) } : undefined
}

function textOf(answer: unknown, name: string): string | undefined {
  const text = isRecord(answer) ? answer[name] : undefined
  return typeof text === 'string' ? text : undefined
}
