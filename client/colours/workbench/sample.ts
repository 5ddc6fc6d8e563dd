// A small field with a colour, which people can drag onto other fields, onto the picker, or into any text.

import { create } from '../../widgets/kit/create'
import { Colour } from '../colour'

/** Besides its colour, a sample of the board carries its number. */
export const BOARD_SAMPLE = 'board-sample'

export class Sample {
  readonly node = create('button', 'sample')
  readonly colour: Colour

  constructor(colour = new Colour()) {
    this.colour = colour.copy()
    carry(this.node, () => this.colour)
    this.show()
  }

  take(colour: Colour): void {
    Object.assign(this.colour, colour)
    this.show()
  }

  private show(): void {
    const text = this.colour.getColor()
    this.node.style.background = text
    this.node.title = text
  }
}

/** Lets people drag the colour away from the node. */
export function carry(node: HTMLElement, colour: () => Colour): void {
  node.draggable = true
  node.addEventListener('dragstart', ({ dataTransfer }) =>
    dataTransfer?.setData('text/plain', colour().getColor()),
  )
}

/** Lets people drop a colour onto the node. */
export function receive(node: HTMLElement, take: (colour: Colour) => void): void {
  node.addEventListener('dragover', (event) => event.preventDefault())
  node.addEventListener('drop', (event) => {
    event.preventDefault()
    event.stopPropagation()
    const colour = Colour.read(event.dataTransfer?.getData('text/plain') ?? '')
    if (colour) take(colour)
  })
}
