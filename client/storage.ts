// What the browser keeps for the page. One that is told to keep nothing refuses even the look at it.

/** Kept for this tab alone, over reloads. */
export function tabStorage(): Storage | undefined {
  return available(() => sessionStorage)
}

/** Kept for all pages of the site. */
export function siteStorage(): Storage | undefined {
  return available(() => localStorage)
}

function available(storage: () => Storage): Storage | undefined {
  try {
    return storage()
  } catch {
    return undefined
  }
}
