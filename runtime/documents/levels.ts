/** The depth that reaches all child documents. */
export const ALL_LEVELS = 9999
