// The screens that the app starts with, and the shop, which most people open first. The others are loaded afterwards.

import type { Application, ViewClass } from '../../runtime'
import { Home } from './catalogue/home'
import { Negozio } from './catalogue/negozio'
import { Main } from './navigation/main'

export function registerScreens({ classes }: Application): void {
  register(classes, [Main, Home, Negozio])
  classes.registerLater(async () => register(classes, (await import('./laterScreens')).laterScreens))
}

function register(classes: Application['classes'], screens: readonly ViewClass[]): void {
  for (const screen of screens) classes.register(screen.designs.at(-1)!.name, screen)
}
