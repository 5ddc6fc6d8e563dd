/*
 * Types the name and password into fields found by their autocomplete attribute, then taps
 * "Accedi".
 */
import type { Visitor } from './visitor'

/** On the screen "Login". */
export async function signIn(visitor: Visitor, name: string, password: string): Promise<void> {
  await visitor.type('[autocomplete=username]', name)
  await visitor.type('[autocomplete=current-password]', password)
  await visitor.tap('Accedi')
}
