// A new version of the app may come while somebody has the old page open. Scripts that this page would only load now are
// gone then. The new page opens where its user was.

const PAUSE = 1000

/** Loads the page again as soon as the server answers. Before that the user would lose what he still sees. */
export function reloadPage(): void {
  presentPage().then((page) => (page ? location.reload() : setTimeout(reloadPage, PAUSE)), console.error)
}

/**
 * A script didn't come, and what needs it would be missing in the open screens. Loads the page again if the server has a
 * newer one, or once the server can be reached. Otherwise the script may come now.
 */
export async function reloadForScript(): Promise<void> {
  const script = document.querySelector('head script[type=module]')?.getAttribute('src')
  const page = await presentPage()
  if (!page) reloadPage()
  else if (script && !page.includes(script)) location.reload()
}

async function presentPage(): Promise<string> {
  try {
    const answer = await fetch(location.href, { cache: 'no-cache' })
    return answer.ok ? await answer.text() : ''
  } catch {
    return ''
  }
}
