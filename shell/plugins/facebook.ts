// Signs the user in with the social network's own app on the phone.

import { registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'

interface Login {
  accessToken: { token: string; userId?: string } | null
  profile?: { userID?: string }
}

interface SocialLogin {
  initialize(options: object): Promise<void>
  login(options: object): Promise<{ result: Login }>
  logout(options: object): Promise<void>
  providerSpecificCall(options: object): Promise<unknown>
}

/** Its package belongs to shell/package.json. */
const SocialLogin = registerPlugin<SocialLogin>('SocialLogin')
const PROVIDER = { provider: 'facebook' }
const GRAPH = 'https://graph.facebook.com/'
const PROFILE = 'public_profile'

export function facebook({ configuration, system }: Launcher): AdapterOf<'facebook'> {
  /** What the network has answered last. */
  let login: Login | undefined
  const status = (): object => {
    const token = login?.accessToken?.token
    if (!token) return { status: 'unknown' }
    const userID = login?.profile?.userID ?? login?.accessToken?.userId
    return { status: 'connected', authResponse: { accessToken: token, userID } }
  }
  const signIn = async (permissions: readonly string[]): Promise<object> => {
    // On an iPhone the network gives its token only to those who let it follow them.
    if (system === 'ios')
      await SocialLogin.providerSpecificCall({ call: 'facebook#requestTracking', options: {} })
    login = (await SocialLogin.login({ ...PROVIDER, options: { permissions } })).result
    return status()
  }

  return {
    operations: {
      /** A phone only knows the network's app for which it was built. */
      async init({ appId }) {
        const settings = { appId: plainText(appId ?? ''), ...configuration.plugins.Facebook }
        await SocialLogin.initialize({ facebook: settings })
        return 'OK'
      },
      login: ({ permissions }) => signIn(listOf(permissions).length > 0 ? listOf(permissions) : [PROFILE]),
      getLoginStatus: status,
      async logout() {
        login = undefined
        await SocialLogin.logout(PROVIDER).catch(() => undefined)
      },
      /** The phone's plugin has no dialogs. */
      showDialog: () => undefined,
      async api({ path, permissions }) {
        if (!login?.accessToken) await signIn([PROFILE, ...listOf(permissions)])
        const address = new URL(plainText(path).replace(/^\//, ''), GRAPH)
        if (!address.href.startsWith(GRAPH)) throw new Error('Invalid address')
        address.searchParams.set('access_token', login?.accessToken?.token ?? '')
        const answer: unknown = await (await fetch(address)).json()
        if (isRecord(answer) && isRecord(answer.error)) throw new Error(plainText(answer.error.message))
        return answer
      },
    },
  }
}

function listOf(given: unknown): string[] {
  return Array.isArray(given) ? given.map(plainText) : []
}
