// Makes the screens known by their names. Those that the start doesn't need are loaded afterwards.

import type { Application, ViewClass } from '../../runtime'
import * as firstScreens from './firstScreens'
import { Main } from './navigation/main'

export function registerScreens({ classes }: Application): void {
  register(classes, { Main, ...firstScreens })
  classes.registerLater(async () => register(classes, await import('./laterScreens')))
}

/** Whether one of the lists has a screen of this name. Others are for whoever runs the server. */
export async function isListed(name: string): Promise<boolean> {
  return Object.hasOwn(firstScreens, name) || Object.hasOwn(await import('./laterScreens'), name)
}

/** In the lists each screen stands under the name that it gives itself. */
type Screens<Listed> = { readonly [Name in keyof Listed]: ViewClass & { readonly designName?: Name } }

function register<Listed>(classes: Application['classes'], screens: Screens<Listed>): void {
  for (const [name, screen] of Object.entries<ViewClass>(screens)) classes.register(name, screen)
}
