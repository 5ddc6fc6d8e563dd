// What a setting may be. A wrong one is refused at the start, with its name and without its value where that is secret.

export interface SettingKind {
  /** Ends the sentence "The setting X must be …". */
  readonly words: string
  readonly fits: (text: string) => boolean
}

const each =
  (fits: (word: string) => boolean) =>
  (text: string): boolean =>
    text.split(/\s+/).every(fits)

export const settingKinds = {
  flag: { words: '"true" or "false"', fits: (text) => /^(true|false)$/.test(text) },
  mail: { words: 'a mail address', fits: isMail },
  mails: { words: 'one or more mail addresses, parted by blanks', fits: each(isMail) },
  contact: {
    words: '"mailto:" and a mail address',
    fits: (text) => text.startsWith('mailto:') && isMail(text.slice(7)),
  },
  /** Shells have schemes of their own. They stand in headers of all pages, which can't be sent with other characters. */
  origins: {
    words: 'one or more origins like https://town.example, parted by blanks',
    fits: each((word) => /^[a-z][a-z\d+.-]*:\/\/[\w.*:[\]-]*$/i.test(word)),
  },
  address: {
    words: 'an address that begins with http:// or https://',
    fits: (text) => /^https?:\/\//i.test(text) && URL.canParse(text),
  },
  site: {
    words: 'an address like https://town.example, without a path',
    fits: (text) => /^https?:\/\/[^/?#@]+\/?$/i.test(text) && URL.canParse(text),
  },
  /** Short keys could be guessed. */
  namedKeys: {
    words: 'pairs like name:key, parted by blanks, each key with at least 20 characters',
    fits: each((word) => /^[\w-]+:\S{20,}$/.test(word)),
  },
  hosts: {
    words: 'one or more hosts with their ports like 10.0.0.5:8080, parted by blanks',
    fits: each((word) => /^[^\s/:@]+(:\d+)?$|^\[[\da-f:]+\](:\d+)?$/i.test(word)),
  },
  serviceAccount: {
    words: 'a service account: a record in JSON with project_id, client_email, private_key and token_uri',
    fits: isServiceAccount,
  },
} satisfies Record<string, SettingKind>

export function oneOf(...texts: string[]): SettingKind {
  return { words: texts.map((text) => `"${text}"`).join(' or '), fits: (text) => texts.includes(text) }
}

/** 0 has a meaning of its own. Other small numbers were meant in another unit. */
export function amount(unit: string, least: number): SettingKind {
  return {
    words: `a whole number of ${unit}, 0 or at least ${least}`,
    fits: (text) => /^\d+$/.test(text) && (Number(text) === 0 || Number(text) >= least),
  }
}

export function wholeNumber(least: number, most = Number.MAX_SAFE_INTEGER): SettingKind {
  const words = most < Number.MAX_SAFE_INTEGER ? `from ${least} to ${most}` : `of at least ${least}`
  return {
    words: `a whole number ${words}`,
    fits: (text) => /^\d+$/.test(text) && Number(text) >= least && Number(text) <= most,
  }
}

/** Gives the setting, or an empty text for one that isn't set. */
export function checkedSetting(
  environment: Readonly<Record<string, string | undefined>>,
  name: string,
  { words, fits }: SettingKind,
  isSecret = false,
): string {
  const text = environment[name]?.trim() ?? ''
  if (text !== '' && !fits(text))
    throw new Error(`The setting ${name} must be ${words}${isSecret ? '' : `: ${text}`}`)
  return text
}

function isMail(text: string): boolean {
  return /^[^\s@,;<>]+@[^\s@,;<>]+$/.test(text)
}

function isServiceAccount(text: string): boolean {
  try {
    const record = Object(JSON.parse(text)) as Record<string, unknown>
    return ['project_id', 'client_email', 'private_key', 'token_uri'].every((field) => record[field])
  } catch {
    return false
  }
}
