// The screens that the app starts with. The others are loaded afterwards.

import type { Application, ViewClass } from '../../runtime'
import { Home } from './catalogue/home'
import { Main } from './navigation/main'

export function registerScreens({ classes }: Application): void {
  register(classes, [Main, Home])
  classes.registerLater(async () => register(classes, (await import('./laterScreens')).laterScreens))
}

function register(classes: Application['classes'], screens: readonly ViewClass[]): void {
  for (const screen of screens) classes.register(screen.designs.at(-1)!.name, screen)
}
