import { RemElem } from '../remElem'

export class Button extends RemElem {
  /** Tag of the page node, "button" without one. */
  tag?: string
  /** The key that presses the button, for example "ENTER" or "CTRL-S". */
  cmdKey?: string
  type?: string
}
