// The colours that somebody collects. One of them follows the picker.

import { create } from '../../widgets/kit/create'
import { Colour } from '../colour'
import type { ColourTopics } from '../topics'
import { BOARD_SAMPLE, receive, Sample } from './sample'

/**
 * Keeps a row of colour samples, of which at most one is active. Activating a sample sends its
 * colour to the picker through the topics, and from then on each announced colour is written into
 * it. Samples are known by a number in text form, which a drag carries to the trash and the Delete
 * key uses directly, so both ways of removing meet in `remove`.
 */
const FIRST_SAMPLES = 16
/**
 * One object serves for all samples, as each of them copies it.
 */
const WHITE = Colour.hsl(0, 50, 100)

export class Board {
  readonly node: HTMLElement
  private readonly add = create('button', 'sample', '+')
  /**
   * The map keeps the order of adding, which is also the order on the page. `activateFirst` relies
   * on it.
   */
  private readonly samples = new Map<string, Sample>()
  private active: Sample | undefined
  /**
   * Counts the samples ever made and never goes down, so the number of a removed one is not given
   * again.
   */
  private count = 0

  constructor(
    private readonly topics: ColourTopics,
    private readonly topic: string,
  ) {
    const { add } = this
    add.id = 'add-icon'
    add.ariaLabel = 'Add a sample'
    add.addEventListener('click', () => this.addSample())
    const none = create('button', 'void-sample', 'None follows')
    none.addEventListener('click', () => this.activate())
    const trash = create('div', 'trash-can', 'Drop here to remove')
    const samples = create('div', 'picker-samples', add)
    this.node = create('div', 'board', samples, create('div', 'controls', none, trash))
    this.receiveTrash(trash)
    // The plus button must already stand in its row, since each sample is put before it.
    for (let made = 0; made < FIRST_SAMPLES; made++) this.addSample()
    // `active` is looked up at each announcement, so one subscription serves whichever sample is
    // active.
    topics.subscribe(topic, (colour) => this.active?.take(colour))
  }

  /** The sample gives the picker its colour, and follows it from then on. Without one nothing does. */
  activate(sample?: Sample): void {
    this.active?.node.removeAttribute('data-active')
    // This must come before `setColour`, which announces at once: otherwise the sample that was
    // active until now would take the new colour.
    this.active = sample
    sample?.node.setAttribute('data-active', 'true')
    if (sample) this.topics.setColour(this.topic, sample.colour)
  }

  /**
   * On an empty board this leaves none active.
   */
  activateFirst(): void {
    this.activate(this.samples.values().next().value)
  }

  private addSample(): void {
    const sample = new Sample(WHITE)
    const id = String(this.count++)
    this.samples.set(id, sample)
    sample.node.addEventListener('click', () => this.activate(sample))
    sample.node.addEventListener('keydown', ({ key }) => key === 'Delete' && this.remove(id))
    // The sample adds its colour as plain text to the same drag, so a field finds the colour and
    // the trash finds the number.
    sample.node.addEventListener('dragstart', ({ dataTransfer }) => dataTransfer?.setData(BOARD_SAMPLE, id))
    receive(sample.node, (colour) => sample.take(colour))
    this.add.before(sample.node)
  }

  private receiveTrash(trash: HTMLElement): void {
    const show = (state: 'enter' | 'none') => (): void => void (trash.dataset.dragState = state)
    trash.addEventListener('dragenter', show('enter'))
    trash.addEventListener('dragleave', show('none'))
    // Without this the browser allows no drop here.
    trash.addEventListener('dragover', (event) => event.preventDefault())
    trash.addEventListener('drop', (event) => {
      event.preventDefault()
      // A drop brings no `dragleave`, so the state is put back by hand.
      show('none')()
      // Things dragged from elsewhere carry no sample's number, and `remove` passes over them.
      this.remove(event.dataTransfer?.getData(BOARD_SAMPLE) ?? '')
    })
  }

  private remove(id: string): void {
    const sample = this.samples.get(id)
    if (!sample) return
    // Otherwise the picker's colours would still go to a sample that is no longer on the page.
    if (sample === this.active) this.activate()
    this.samples.delete(id)
    sample.node.remove()
  }
}
