// Whoever has registered can sign in on any phone.

import { defineSchema, documentClass, onCloud } from '../../../runtime'
import { person, rowsOf } from './tables'

export class Person extends documentClass(defineSchema({ name: 'Bottega.Person', ...rowsOf(person) }), {
  /** Both give a key, by which the cloud knows the phone at its next connection. Null when somebody has the name already. */
  register: onCloud<[login: string, password: string], string | null>(),
  /** Null when name or password are wrong. */
  signIn: onCloud<[login: string, password: string], string | null>(),
}) {}
