// The runtime's value lists for pickers and for code that sets widgets up. They have a door of their own, because a page
// would otherwise load all of them at its start.

export * from './values/analytics'
export * from './values/runtime'
export * from './values/widgets'
