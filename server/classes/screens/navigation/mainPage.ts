// The frame that all other screens are opened in: a side menu and the pages. It turns the ways back of every device into
// steps of the navigation stack.

import {
  content,
  header,
  menu,
  navBar,
  navController,
  page,
  screenOf,
  splitPane,
  title,
  toolbar,
} from '../../../runtime'
import type { View } from '../../../runtime'
import { NavigationStack } from './navigationStack'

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

  override onBuild(): void {
    const { viewcontainer } = this.split.page.content
    this.stack = new NavigationStack(this.app, viewcontainer)
    viewcontainer.addAnimation({ trigger: 'change', type: 'parallax', easing: 'ease', duration: 350 })
    viewcontainer.onBack = () => this.goBack()
    viewcontainer.onEdgeSwipe = ({ side }) => this.edgeSwipe(side)
    viewcontainer.onChangePage = () => this.onChangePage(this.stack.top)
  }

  onChangePage(_activePage: View | undefined): void {
    this.hideMenu()
  }

  showMenu(): void {
    this.split.menu.visible = true
  }

  hideMenu(): void {
    this.split.menu.visible = false
  }

  /** To the top screen, or to all from the first one up. */
  postMessage(message: { readonly type: string; readonly bc?: boolean }): void {
    const { views } = this.stack
    for (const view of message.bc ? views : views.slice(-1)) this.sendMessage(view, message)
  }

  private edgeSwipe(side: 'left' | 'right'): void {
    if (side !== 'left' || this.app.isSending) return
    if (this.stack.length > 1) this.stack.pop()
    else this.showMenu()
  }

  private goBack(): unknown {
    if (this.app.isSending) this.app.historyPush({})
    else if (this.split.menu.visible) {
      this.hideMenu()
      this.app.historyPush({})
    } else if (this.stack.length > 1) this.stack.pop()
    else if (this.app.device.isInsideShell()) return this.app.terminate()
    // A browser stays on the first screen.
    else this.app.historyPush({})
    return undefined
  }
}
