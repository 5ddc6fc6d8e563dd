// Signs the user in with the script that the maker of iPhones provides for pages. The theme says where it is.

import { fromBase64 } from '../../../../../common/buffers'
import { plainText } from '../../../../../common/texts'
import { asRecord, isRecord, parseObject } from '../../../../../common/values'
import type { PluginRequest } from '../pluginRequest'
import type { ShellEmulator } from '../shellEmulator'

interface Login {
  user?: { name?: { firstName?: string; lastName?: string }; email?: string }
  authorization: { id_token: string }
}

interface Script {
  auth: { init(options: object): void; signIn(): Promise<Login> }
}

const NOT_THERE = 'Plugin not available'

export class SignInWithApple {
  constructor(private readonly emulator: ShellEmulator) {}

  async isAvailable(request: PluginRequest): Promise<void> {
    request.setResult((await this.load()) !== undefined)
  }

  /** Whoever lets somebody in by the token must have the cloud check it first. */
  async request(request: PluginRequest): Promise<void> {
    const script = await this.load()
    if (!script) throw new Error(NOT_THERE)
    const { clientId, scope, redirectURI, state } = asRecord(request.params.options)
    script.auth.init({ clientId, scope, redirectURI, state, usePopup: true })
    try {
      const { user, authorization } = await script.auth.signIn()
      const { firstName, lastName } = user?.name ?? {}
      request.setResult({
        fullName: { givenName: firstName, familyName: lastName },
        email: user?.email,
        user: subjectOf(authorization.id_token),
        identityToken: authorization.id_token,
      })
    } catch (error) {
      request.setError(isRecord(error) && 'error' in error ? error.error : error)
    }
  }

  getCredentialState(): never {
    throw new Error(NOT_THERE)
  }

  private async load(): Promise<Script | undefined> {
    const { mainFrame } = this.emulator.client
    const address = plainText(mainFrame.theme?.appleScriptUrl ?? '')
    const page = window as { AppleID?: Script }
    if (!page.AppleID && address) await mainFrame.loadScript(address).catch(() => undefined)
    return page.AppleID
  }
}

/** Whom the token is about. Nobody has checked it yet. */
function subjectOf(token: string): unknown {
  const payload = (token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/')
  const claims = parseObject(fromBase64(payload))
  return isRecord(claims) ? claims.sub : undefined
}
