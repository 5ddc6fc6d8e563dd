// Signs the user in with his account at the maker of iPhones. Only they can do so: on Android the package wants a server made for
// it, and a change of the project by which it would hear the answer.

import { registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'

interface Login {
  idToken?: string
  profile?: { user?: string; email?: string; givenName?: string; familyName?: string }
}

interface SocialLogin {
  initialize(options: object): Promise<void>
  login(options: object): Promise<{ result: Login }>
}

/** Its package belongs to shell/package.json. */
const SocialLogin = registerPlugin<SocialLogin>('SocialLogin')
/** The project for iPhones brings it along: see `tools/phone/AppleCredentials.swift`. */
const AppleCredentials = registerPlugin<{ getState(options: { user: string }): Promise<{ state: number }> }>(
  'AppleCredentials',
)
/** By the numbers of the system. */
const STATES = ['revoked', 'authorized', 'notFound', 'transferred']
const SCOPES = ['name', 'email']
const UNAVAILABLE = 'Plugin not available'

export const signInWithApple = ({
  system,
}: Launcher): AdapterOf<'signInWithApple', 'getCredentialState'> => ({
  operations: {
    isAvailable: () => system === 'ios',
    /** Whether the user still lets the app know his account. */
    async getCredentialState({ options }) {
      if (system !== 'ios') throw new Error(UNAVAILABLE)
      const { state } = await AppleCredentials.getState({ user: plainText(asRecord(options).userId ?? '') })
      return STATES[state]
    },
    /** Whoever lets somebody in by the token must have the cloud check it first. */
    async request({ options }) {
      if (system !== 'ios') throw new Error(UNAVAILABLE)
      const { scope, clientId, state, nonce } = asRecord(options)
      // With an address to return to, which other systems need, the phone would send the answer there, and expect another one.
      await SocialLogin.initialize({ apple: { clientId } })
      const scopes = SCOPES.filter((word) => plainText(scope ?? '').includes(word))
      const wanted = { scopes, state, nonce }
      const { idToken, profile = {} } = (await SocialLogin.login({ provider: 'apple', options: wanted }))
        .result
      const { user, email, givenName, familyName } = profile
      return { fullName: { givenName, familyName }, email, user, identityToken: idToken }
    },
  },
})
