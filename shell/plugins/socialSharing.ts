// Shares texts and addresses with other apps of the phone.

import { registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import type { AdapterOf } from './adapter'

interface SharePlugin {
  canShare(): Promise<{ value: boolean }>
  share(options: object): Promise<{ activityType?: string }>
}

/** Their packages belong to shell/package.json. In browsers the page itself can do a part of it. */
const Share = registerPlugin<SharePlugin>('Share', { web: () => browserShare })
const AppLauncher = registerPlugin<{ canOpenUrl(options: { url: string }): Promise<{ value: boolean }> }>(
  'AppLauncher',
)

export function socialSharing(): AdapterOf<'socialSharing'> {
  return {
    operations: {
      async shareWithOptions({ options }) {
        const { message, subject, url, files, chooserTitle } = isRecord(options) ? options : {}
        const given = { text: message, title: subject, url, files, dialogTitle: chooserTitle }
        const { activityType = '' } = await Share.share(
          Object.fromEntries(Object.entries(given).filter(([, value]) => value)),
        )
        return { completed: true, app: activityType }
      },
      /** Opens the phone's mail program with a new message. */
      shareViaEmail({ options }) {
        const { message, subject, toList, ccList, bccList } = isRecord(options) ? options : {}
        const list = (people: unknown): string =>
          (Array.isArray(people) ? people : []).map((one) => encodeURIComponent(plainText(one))).join(',')
        const fields = Object.entries({
          subject: encodeURIComponent(plainText(subject ?? 'Subject')),
          body: encodeURIComponent(plainText(message ?? 'Message')),
          cc: list(ccList),
          bcc: list(bccList),
        })
        const query = fields.flatMap(([name, value]) => (value ? [`${name}=${value}`] : [])).join('&')
        location.assign(`mailto:${list(toList)}?${query}`)
        return true
      },
      canShareViaEmail: () => true,
      /** Whether another app takes such addresses. */
      checkAvailability: async ({ scheme }) => {
        const address = plainText(scheme)
        const url = address.includes(':') ? address : `${address}://`
        return AppLauncher.canOpenUrl({ url }).then(
          ({ value }) => value,
          () => false,
        )
      },
    },
  }
}

const browserShare: SharePlugin = {
  canShare: async () => ({ value: 'share' in navigator }),
  async share({ files: _files, dialogTitle: _dialogTitle, ...shared }: ShareData & { dialogTitle?: string }) {
    if (!('share' in navigator)) throw new Error('This browser can’t share')
    await navigator.share(shared)
    return {}
  },
}
