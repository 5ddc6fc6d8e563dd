// Signs the user in with his account at the maker of iPhones.

import { registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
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
const SCOPES = ['name', 'email']

export const signInWithApple = (): AdapterOf<'signInWithApple', 'getCredentialState'> => ({
  operations: {
    isAvailable: () => true,
    /** No plugin tells it. */
    getCredentialState() {
      throw new Error('Plugin not available')
    },
    /** Whoever lets somebody in by the token must have the cloud check it first. */
    async request({ options }) {
      const { scope, clientId, redirectURI, state, nonce } = asRecord(options)
      await SocialLogin.initialize({ apple: { clientId, redirectUrl: redirectURI } })
      const scopes = SCOPES.filter((word) => plainText(scope ?? '').includes(word))
      const wanted = { scopes, state, nonce }
      const { idToken, profile = {} } = (await SocialLogin.login({ provider: 'apple', options: wanted }))
        .result
      const { user, email, givenName, familyName } = profile
      return { fullName: { givenName, familyName }, email, user, identityToken: idToken }
    },
  },
})
