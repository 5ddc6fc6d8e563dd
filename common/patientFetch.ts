// Brings what the app can't do without. While the network is away, it says so and tries again.

/** A proxy says so while the server behind it is away or has too much to do. */
const AWAY = new Set([502, 503, 504])
const NEXT_TRY = 1000
const LONGEST_TRY = 10_000
/** The page may have no style sheet yet. */
const STYLE =
  'position:fixed;inset:auto 16px 24px;z-index:1000;margin:0;padding:14px;border-radius:4px;' +
  'background:#333;color:#fff;font:16px sans-serif;text-align:center;visibility:visible'

/** Resolves with the server's own answer, whatever it is. */
export async function patientFetch(asked: string | Request, options: RequestInit = {}): Promise<Response> {
  let endNotice: (() => void) | undefined
  try {
    for (;;) {
      // Only the wait for an answer has a limit. What the answer brings may take longer on a slow line.
      const limit = new AbortController()
      const timer = setTimeout(() => limit.abort(), LONGEST_TRY)
      const answer = await fetch(asked, { signal: limit.signal, ...options }).catch(() => undefined)
      clearTimeout(timer)
      if (answer && !AWAY.has(answer.status)) return answer
      if ('document' in globalThis) endNotice ??= showWait()
      await new Promise((resolve) => setTimeout(resolve, NEXT_TRY))
    }
  } finally {
    endNotice?.()
  }
}

let notice: HTMLElement | undefined
let waits = 0

/** Says that the network keeps people waiting, until the function that it gives is called. Several waits share one notice. */
export function showWait(): () => void {
  notice ??= addNotice()
  waits++
  return () => {
    if (--waits > 0) return
    notice?.remove()
    notice = undefined
  }
}

/** In the language of the page. */
export function waitingText(): string {
  const { lang } = document.documentElement
  return !lang || lang.startsWith('it') ? 'Connessione in corso...' : 'Connecting...'
}

function addNotice(): HTMLElement {
  const node = document.createElement('p')
  node.role = 'status'
  node.style.cssText = STYLE
  document.body.append(node)
  // Screen readers read what changes in the node, not the node that appears.
  node.textContent = waitingText()
  return node
}
