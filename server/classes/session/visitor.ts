// What the cloud knows of whoever uses the app. Rights name it.

declare module '../../sync/access' {
  interface VisitorFacts {
    /** `Codice` of the login; nothing for a guest, and for people who have no business on a phone. */
    user: string
    /** `Codice` of the user's tenant. */
    app: string
    /** The id that a phone has drawn for its guest. It stays while the guest signs in, whose cart is still his. */
    guest: string
    /** Whose carts are the visitor's: the user, or else the guest. */
    owner: string
    /** `vlRuolo` */
    role: number
    /** `Codice` of the profile of a customer. */
    customer: string
    /** `Codice` of the shop that a merchant works for, and of his profile. */
    shop: string
    merchant: string
    /** `Codice` of a sub-agent's agency. */
    agency: string
  }
}

/** What a phone says of itself when it connects. The cloud believes none of it before it has looked. */
export interface Claim {
  /** Which tenant's app it is: the id that its launcher or its page has. */
  readonly launcher?: string | undefined
  readonly guest?: string | undefined
  readonly username?: string | undefined
  /** What the cloud gave in place of the password at the last sign-in. */
  readonly loginKey?: string | undefined
  /** Of a guest who has chosen one. */
  readonly language?: string | undefined
}

/** The cloud tells a phone that its login counts no longer: somebody has changed the password elsewhere. */
export const LOGIN_ENDED = 'loginEnded'
