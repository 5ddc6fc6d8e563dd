// The frame in which all other screens are opened: a side menu and the pages. Whatever button or gesture a device has
// for going back, it becomes a step of the navigation stack.

import { screenOf } from '../../view/design'
import { RemElem } from '../../view/remElem'
import type { TreeNode } from '../../view/treeNode'
import type { View } from '../../view/view'
import { widgetClasses } from '../../view/widgets'
import {
  content,
  header,
  menu,
  navBar,
  navController,
  page,
  splitPane,
  title,
  toolbar,
} from '../../view/widgets/ionic/designs'
import type { IonNavController } from '../../view/widgets/ionic/navController'
import { NavigationStack } from './navigationStack'

/** `bc`: for all open screens. The other fields depend on the type. */
export interface ScreenMessage {
  readonly type: string
  readonly bc?: boolean
  readonly [field: string]: unknown
}

const { IonItem, IonNavBar } = widgetClasses

export class MainPage extends screenOf('Ionic.MainPage', {
  split: splitPane({
    when: 'never',
    children: {
      menu: menu({
        visible: false,
        children: {
          menubar: toolbar({ children: { menutitle: title({ text: 'Menu' }) } }),
          menucontent: content(),
        },
      }),
      page: page({
        children: {
          header: header({
            visible: false,
            children: { navbar: navBar({ children: { title: title({ text: 'App Title' }) } }) },
          }),
          content: content({ noBounce: true, children: { viewcontainer: navController() } }),
        },
      }),
    },
  }),
}) {
  declare stack: NavigationStack
  private isMenuDisabled = false

  override onBuild(): void {
    const { viewcontainer } = this.split.page.content
    this.stack = this.createStack(viewcontainer)
    this.stack.onDialog = () => this.hideMenu()
    viewcontainer.addAnimation({ trigger: 'change', type: 'parallax', easing: 'ease', duration: 350 })
    viewcontainer.onBack = () => this.goBack()
    viewcontainer.onEdgeSwipe = ({ side }) => this.edgeSwipe(side)
    viewcontainer.onChangePage = () => {
      if (this.stack.title !== undefined) this.setTitle(this.stack.title)
      this.onChangePage(this.stack.top)
    }
  }

  protected createStack(pages: IonNavController): NavigationStack {
    return new NavigationStack(this.app, pages)
  }

  /** Whether the user has to stay where he is. */
  protected isHeld(): boolean {
    return false
  }

  onChangePage(_activePage: View | undefined): void {
    this.hideMenu()
  }

  showMenu(): void {
    this.split.menu.visible = true
  }

  /** Closes the menu. One that stands beside the page stays, unless `force` is true. */
  hideMenu(force = false): void {
    if (force || !this.split.exposed) this.split.menu.visible = false
  }

  /** Decides whether the user can pull the menu out, and whether it stands beside the page on wide screens. */
  enableMenu(isEnabled: boolean): void {
    this.split.when = isEnabled ? 'lg' : 'never'
    this.isMenuDisabled = !isEnabled
  }

  /** Marks this entry of the menu and no other. `wanted`: the entry or its name. Headings are no entries. */
  hilightMenu(wanted: RemElem | string): void {
    for (const list of this.split.menu.menucontent.elements ?? [])
      for (const entry of (list instanceof RemElem && list.elements) || [])
        if (entry instanceof IonItem && entry.type === 'button')
          entry[entry === wanted || entry.name === wanted ? 'addClass' : 'removeClass']('menu-hilight')
  }

  setMenuTitle(text: string): void {
    this.split.menu.menubar.menutitle.innerText = text
  }

  setTitle(text: string): void {
    this.split.page.header.navbar.title.innerText = text
  }

  /** Whether a step back from the first screen may end the app. */
  canClose(): boolean | Promise<boolean> {
    return true
  }

  /** Sends a message to the top screen. With `bc`, to all screens from the first one up. */
  postMessage(message: ScreenMessage): void {
    const { views } = this.stack
    for (const view of message.bc ? views : views.slice(-1)) this.sendMessage(view, message)
  }

  private edgeSwipe(side: 'left' | 'right'): unknown {
    if (side !== 'left' || this.isHeld()) return undefined
    if (this.stack.isAtRoot) {
      const hasEntries = Boolean(this.split.menu.menucontent.elements?.length)
      return hasEntries && !this.isMenuDisabled ? this.showMenu() : undefined
    }
    // What the finger moves in a dialog, such as a map, must not cost what has been typed there.
    if (this.stack.hasDialog) return undefined
    // The screen may have something to do before it closes, so its own bar handles the step.
    const bar = this.stack.top && navBarOf(this.stack.top)
    return bar?.onBackButton ? bar.onBackButton({}, bar) : this.stack.pop()
  }

  private async goBack(): Promise<void> {
    if (this.isHeld()) this.app.historyPush({})
    else if (this.split.menu.visible && !this.split.exposed) {
      this.hideMenu()
      this.app.historyPush({})
    } else if (this.stack.length > 1) this.stack.pop()
    else if (this.app.device.isInsideShell() && (await this.canClose())) await this.app.terminate()
    // A browser can't end the app, so it stays on the first screen.
    else this.app.historyPush({})
  }
}

type NavBar = InstanceType<typeof IonNavBar>

function navBarOf(view: View): NavBar | undefined {
  const elements: TreeNode[] = []
  view.allElements(elements)
  return elements.find((element): element is NavBar => element instanceof IonNavBar)
}
