// Shares a text or an address: with the phone's own sheet if the browser has one, otherwise on the page of a social
// network.

import { addSheet } from '../../../../browser/sheet'
import type { PluginRequest } from '../pluginRequest'
import type { ShellEmulator } from '../shellEmulator'
import css from './socialSharing.scss?inline'

// Brings the loose options of a plugin request into the shape of Shared, so that the code behind
// needn't check types, and answers with an Outcome. On Android with `navigator.share` the files
// are fetched and handed over with the text. Elsewhere a modal dialog offers the entries of
// NETWORKS, and a click opens the chosen one's address in a window. Giving up is an ordinary
// answer in both ways, while other failures of the phone's sheet reject.
addSheet(css)

interface Shared {
  readonly message: string
  readonly url: string
  readonly files: readonly string[]
  readonly title: string
}

/** `app`: the chosen network. Empty when it isn't known. */
interface Outcome {
  readonly completed: boolean
  readonly app: string
}

interface Network {
  readonly colour: string
  readonly sign: string
  readonly address: (url: string, message: string) => string
}

const CANCELLED: Outcome = { completed: false, app: '' }

/**
 * The key serves twice: with a capital letter it labels the button, and as it stands it becomes
 * `app` in the outcome.
 */
const NETWORKS: Readonly<Record<string, Network>> = {
  facebook: {
    colour: '#306199',
    sign: 'f',
    address: (url) => `https://www.facebook.com/sharer/sharer.php?u=${url}`,
  },
  twitter: {
    colour: '#0b7fa8',
    sign: 't',
    // Both values must come encoded. Link L and text T give `url=L&text=T`, L alone gives `url=L`,
    // and T alone gives `status=T`.
    address: (url, message) =>
      `https://twitter.com/intent/tweet?${url ? `url=${url}${message && `&text=${message}`}` : `status=${message}`}`,
  },
  linkedin: {
    colour: '#007bb6',
    sign: 'in',
    address: (url, message) =>
      `https://www.linkedin.com/shareArticle?mini=true&url=${url}${message && `&summary=${message}`}`,
  },
}

export class SocialSharing {
  constructor(private readonly emulator: ShellEmulator) {}

  async shareWithOptions(request: PluginRequest): Promise<void> {
    const shared = readOptions(request.params.options)
    const hasSheet =
      this.emulator.client.mainFrame.device.operatingSystem === 'android' && 'share' in navigator
    request.setResult(await (hasSheet ? shareByPhone(shared) : chooseNetwork(shared)))
  }

  checkAvailability(request: PluginRequest): void {
    request.setResult(true)
  }
}

/**
 * Missing options and values that aren't strings become empty texts, and a `files` that isn't an
 * array becomes an empty list.
 */
function readOptions(options: unknown): Shared {
  const { message, url, files, chooserTitle } = (options ?? {}) as Readonly<Record<string, unknown>>
  const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
  return {
    message: textOf(message),
    url: textOf(url),
    files: Array.isArray(files) ? files.map(textOf) : [],
    title: textOf(chooserTitle),
  }
}

async function shareByPhone({ message, url, files, title }: Shared): Promise<Outcome> {
  // An empty address would be that of this page.
  const content: ShareData = { title, text: message, ...(url && { url }) }
  // One file that can't be fetched rejects the whole call before the sheet opens.
  if (files.length > 0) content.files = await Promise.all(files.map(fetchFile))
  try {
    await navigator.share(content)
    return { completed: true, app: '' }
  } catch (error) {
    // The browser reports a closed sheet as an AbortError, which is an answer and not a failure.
    if (error instanceof DOMException && error.name === 'AbortError') return CANCELLED
    throw error
  }
}

async function fetchFile(address: string): Promise<File> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`${address} can't be shared: ${response.status}`)
  // A path such as `/img/a.png?x=1` gives `a.png`, since `pathname` leaves out the query. The
  // page's address completes a relative one.
  const name = new URL(address, location.href).pathname.split('/').at(-1)!
  return new File([await response.blob()], name, { type: response.headers.get('content-type') ?? '' })
}

function chooseNetwork({ message, url, files, title }: Shared): Promise<Outcome> {
  // Without an address the first file's stands in for it. Encoding keeps an `&` in the message
  // from starting another parameter.
  const [link, text] = [url || (files[0] ?? ''), message].map(encodeURIComponent)
  const dialog = document.createElement('dialog')
  dialog.className = 'social-sharing'
  const heading = document.createElement('h2')
  heading.textContent = title || 'Click an icon to share on'
  const networks = document.createElement('div')
  const cancel = document.createElement('button')
  cancel.textContent = 'Cancel'
  dialog.append(heading, networks, cancel)
  document.body.append(dialog)
  return new Promise((resolve) => {
    const end = (outcome: Outcome): void => {
      dialog.remove()
      resolve(outcome)
    }
    for (const [name, { colour, sign, address }] of Object.entries(NETWORKS)) {
      const button = document.createElement('button')
      const icon = document.createElement('i')
      icon.textContent = sign
      icon.style.background = colour
      button.append(icon, name.charAt(0).toUpperCase() + name.slice(1))
      button.addEventListener('click', () => {
        // `completed` then tells only that a network was chosen, not that anything was posted
        // there.
        window.open(address(link!, text!), 'pop', 'width=400,height=400')
        end({ completed: true, app: name })
      })
      networks.append(button)
    }
    cancel.addEventListener('click', () => end(CANCELLED))
    // Escape closes a modal dialog without a click on Cancel. Once a network is chosen, a later
    // end changes nothing, because a promise settles once.
    dialog.addEventListener('close', () => end(CANCELLED))
    // A click outside the box closes it.
    dialog.addEventListener('click', ({ target }) => target === dialog && end(CANCELLED))
    dialog.showModal()
  })
}
