// Pickers and whoever wants to know their colours find each other by topics.

import type { Colour, ColourModel } from './colour'

type HearColour = (colour: Colour) => void

interface Source {
  readonly colour: Colour
  setColour(colour: Colour): void
  setModel(model: ColourModel): void
}

export class ColourTopics {
  private readonly pickers = new Map<string, Source>()
  private readonly hearers = new Map<string, HearColour[]>()

  /** A later picker takes the topic over. */
  register(topic: string, picker: Source): void {
    this.pickers.set(topic, picker)
  }

  getColour(topic: string): Colour | undefined {
    return this.pickers.get(topic)?.colour.copy()
  }

  setColour(topic: string, colour: Colour): void {
    this.pickers.get(topic)?.setColour(colour)
  }

  setModel(topic: string, model: ColourModel): void {
    this.pickers.get(topic)?.setModel(model)
  }

  subscribe(topic: string, hear: HearColour): void {
    this.hearers.set(topic, [...(this.hearers.get(topic) ?? []), hear])
  }

  unsubscribe(hear: HearColour): void {
    for (const [topic, hearers] of this.hearers)
      this.hearers.set(
        topic,
        hearers.filter((other) => other !== hear),
      )
  }

  /** Each hearer gets a colour of its own. */
  announce(topic: string, colour: Colour): void {
    for (const hear of this.hearers.get(topic) ?? []) hear(colour.copy())
  }
}
