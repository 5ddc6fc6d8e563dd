/** As a depth of child documents: all of them. */
export const ALL_LEVELS = 9999
