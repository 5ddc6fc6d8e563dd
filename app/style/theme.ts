// What the town changes of the usual theme. All other colours are made of these.

export const THEME = { primary: '#ffc700', darkMode: 'true' }
