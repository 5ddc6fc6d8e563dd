// Shares texts and addresses with other apps of the phone.

import { Capacitor, registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import type { LauncherApp } from '../apps/app'
import { lendFile } from '../files/lent'
import type { AdapterOf } from './adapter'
import { errorText } from './errors'

interface SharePlugin {
  share(options: object): Promise<{ activityType?: string }>
}

/** Their packages belong to shell/package.json. In browsers the page itself can do a part of it. */
const Share = registerPlugin<SharePlugin>('Share', { web: () => browserShare })
const AppLauncher = registerPlugin<{ canOpenUrl(options: { url: string }): Promise<{ value: boolean }> }>(
  'AppLauncher',
)
/** What phones say when their owner has closed the list of apps. Android also does when he has only copied the text. */
const CANCELLED = 'Share canceled'

export function socialSharing(): AdapterOf<'socialSharing'> {
  return {
    operations: {
      async shareWithOptions({ options }, { app }) {
        const { message, subject, url, files, chooserTitle } = asRecord(options)
        return share({ text: message, title: subject, url, dialogTitle: chooserTitle }, files, app)
      },
      /** Opens the phone's mail program with a new message. With files the user chooses that program himself. */
      async shareViaEmail({ options }, { app }) {
        const { message, subject, toList, ccList, bccList, fileList } = asRecord(options)
        if (namesIn(fileList).length > 0) {
          const { completed } = await share({ text: message, title: subject }, fileList, app)
          return completed
        }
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

/** `app`: the one that was chosen. */
async function share(
  content: object,
  files: unknown,
  app: LauncherApp,
): Promise<{ completed: boolean; app: string }> {
  // A browser's page can't give them.
  const lent = Capacitor.isNativePlatform() ? namesIn(files) : []
  const given = Object.entries(content).filter(([, value]) => value)
  const shared = {
    ...Object.fromEntries(given),
    ...(lent.length > 0 && {
      files: await Promise.all(lent.map((name, index) => lendFile(name, index, app))),
    }),
  }
  try {
    const { activityType = '' } = await Share.share(shared)
    return { completed: true, app: activityType }
  } catch (error) {
    if (errorText(error) !== CANCELLED) throw error
    return { completed: false, app: '' }
  }
}

function namesIn(files: unknown): string[] {
  return (Array.isArray(files) ? files : [files]).filter((name) => typeof name === 'string' && name !== '')
}

const browserShare: SharePlugin = {
  async share({ dialogTitle: _dialogTitle, ...shared }: ShareData & { dialogTitle?: string }) {
    if (!('share' in navigator)) throw new Error('This browser can’t share')
    await navigator.share(shared).catch((error: Error) => {
      throw error.name === 'AbortError' ? new Error(CANCELLED, { cause: error }) : error
    })
    return {}
  },
}
