// The facts by which the cloud knows the app's user. Rights use these names.

declare module '../../runtime/session/visitor' {
  interface VisitorFacts {
    /** The key of the login. Missing for guests, and for people who don't work on phones. */
    user: string
    /** The key of the user's tenant. */
    app: string
    /**
     * The id that the phone has made for its guest. It stays after the guest has signed in, because he takes his cart
     * along.
     */
    guest: string
    /** The owner of the visitor's cart: the user, or else the guest. */
    owner: string
    /** `vlRuolo` */
    role: number
    /** The key of a customer's profile. */
    customer: string
    /** The key of the shop for which a merchant works, and the key of his profile. */
    shop: string
    merchant: string
    /** The key of the agency for which a sub-agent works. */
    agency: string
  }
}

/** What a phone says of its user when it connects. The cloud checks all of it. */
export interface Claim {
  /** The id of the launcher or page, by which the cloud finds the tenant. */
  readonly launcher?: string | undefined
  readonly guest?: string | undefined
  readonly username?: string | undefined
  /** The login key that the cloud gave at the last sign-in. */
  readonly loginKey?: string | undefined
  /** The language that a guest has chosen. */
  readonly language?: string | undefined
}

/** Tells a phone that its login is no longer valid, because the password was changed elsewhere. */
export const LOGIN_ENDED = 'loginEnded'
