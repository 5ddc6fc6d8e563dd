// What people read in the town, in its two languages.

export const LANGUAGES = ['ITA', 'ENG'] as const
export type Language = (typeof LANGUAGES)[number]

export type Text = Readonly<Record<Language, string>>

/** Reads "Pane / Bread". A text without a slash is the same in both languages. */
export function both(text: string): Text {
  const [ITA = '', ENG = ITA] = text.split(' / ')
  return { ITA, ENG }
}

/** Makes a text in both languages. */
export function inBoth(write: (language: Language) => string): Text {
  return { ITA: write('ITA'), ENG: write('ENG') }
}

/** Cuts the text after so many characters, but never within a word. */
export function shortened(text: string, length: number): string {
  return text.length <= length ? text : `${text.slice(0, length - 1).replace(/\s+\S*$/, '')}…`
}

/** Makes the name of a file: "Da Gino" becomes "da-gino". */
export function fileName(text: string): string {
  return text.toLowerCase().replaceAll(/[^a-z]+/g, '-')
}
