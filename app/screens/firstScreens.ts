// The screens that the app starts with, and the shop, which most people open first.

export { Home } from './catalogue/home'
export { Negozio } from './catalogue/negozio'
