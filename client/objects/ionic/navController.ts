// Holds the pages that the application side opens one upon the other, and tells it when the user wants to go back.

import type { AnimationDefinition, ElementDescription } from '../../widget'
import { AltContainer } from '../base/altContainer'
import { backRoadOf } from '../kit/back'
import { overlaysOf } from '../kit/overlay'
import { IonModal } from './modal'
import { IonNavBar } from './navBar'

const USUAL_DURATION = 250

export class IonNavController extends AltContainer {
  private readonly goBack = (event: PopStateEvent): void => {
    const bar = this.frontBar()
    if (!bar?.takesBack) {
      this.sendEvent('onBack', {})
      return
    }
    bar.goBack(event)
    // The page stays, and with it the step that leads back from it.
    backRoadOf(this.client).addStep()
  }
  private readonly swipeEdge = (side: 'left' | 'right'): void => {
    // A question keeps its page.
    if (overlaysOf(this.client).every(({ options }) => options.isScreen))
      this.sendEvent('onEdgeSwipe', { side })
  }

  protected override createNode(): HTMLElement {
    return document.createElement('nav-pages')
  }

  override build(description: ElementDescription): void {
    super.build(description)
    backRoadOf(this.client).turnPage = this.goBack
    this.client.mainFrame.edgeGesture = this.swipeEdge
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    const road = backRoadOf(this.client)
    const { mainFrame } = this.client
    // Unless another controller has taken over.
    if (road.turnPage === this.goBack) road.turnPage = undefined
    if (mainFrame.edgeGesture === this.swipeEdge) mainFrame.edgeGesture = undefined
    super.close(firstLevel, triggerAnimation)
  }

  /** A tap meant for the page that leaves must not reach the one that comes. */
  override turn(from: number, to: number, animation: AnimationDefinition): boolean {
    this.client.mainFrame.preventClick(animation.duration ?? USUAL_DURATION)
    return super.turn(from, to, animation)
  }

  /** That of the dialog on top, else that of the page. */
  private frontBar(): IonNavBar | undefined {
    const dialog = this.client.mainFrame.views.findLast(
      (view) => view.dialog instanceof IonModal && !view.dialog.isLeaving,
    )
    return (dialog ?? this.elements?.[this.selectedPage ?? 0])?.getElements(IonNavBar)[0]
  }
}
