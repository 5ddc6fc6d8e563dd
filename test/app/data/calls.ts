// The telephone of the shops.

import { defineSchema, documentClass, onCloud } from '../../../runtime'

/** All give a pass, with which a phone can call or be called for some time. */
export class Calls extends documentClass(defineSchema({ name: 'Bottega.Calls', remoteMethods: {} }), {
  /** Lets a customer call the shop. */
  call: onCloud<[shop: string], string>(),
  /** Lets somebody of its town answer for the shop. Null for everybody else. */
  answer: onCloud<[shop: string], string | null>(),
}) {}
