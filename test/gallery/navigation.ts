// Pages one upon the other, and pages in dialogs, as an app opens them.

import {
  button,
  content,
  header,
  navBar,
  navController,
  page,
  screenOf,
  text,
  title,
} from '../../server/runtime'

const TURN_TIME = 500

export class Level extends screenOf('Level', {
  page: page({
    children: {
      header: header({
        children: { bar: navBar({ backButtonText: '<', children: { title: title() } }) },
      }),
      content: content({
        padding: 'padding',
        children: {
          deeper: button({ label: 'Avanti', block: true }),
          dialog: button({ label: 'In una finestra', block: true, outline: true }),
          question: button({ label: 'Chiedi', block: true, clear: true }),
          about: text({
            text: 'Indietro si torna con il pulsante, con il browser, con il dito e con la tastiera.',
          }),
        },
      }),
    },
  }),
}) {}

interface Opened {
  view: Level
  isDialog: boolean
}

export class Navigation extends screenOf('Navigation', { pages: navController() }) {
  private readonly stack: Opened[] = []

  override onBuild(): void {
    this.pages.addAnimation({ trigger: 'change', type: 'parallax', easing: 'ease', duration: 350 })
    this.pages.onBack = () => this.pop()
    this.pages.onEdgeSwipe = ({ side }) => side === 'left' && this.pop()
    this.push(false)
  }

  private push(isDialog: boolean): void {
    const view = this.app.createView('Level') as Level
    const level = this.stack.push({ view, isDialog })
    const { header: top, content: samples } = view.page
    top.bar.title.innerText = `Pagina ${level}`
    top.bar.backButton = level > 1
    samples.deeper.onClick = () => this.push(false)
    samples.dialog.onClick = () => this.push(true)
    samples.question.onClick = () => this.app.confirm('Tutto bene?')
    if (isDialog) view.show({ mode: 'popup', modal: true })
    else {
      this.pages.appendChild(view)
      this.showTop()
    }
    if (level > 1) this.app.historyPush({})
  }

  private pop(): unknown {
    if (this.stack.length === 1) return undefined
    const { view, isDialog } = this.stack.pop()!
    if (isDialog) return view.close()
    this.showTop()
    // Until then it is seen to go.
    return this.app.sleep(TURN_TIME).then(() => this.pages.removeChild(view))
  }

  private showTop(): void {
    const top = this.stack.findLast(({ isDialog }) => !isDialog)
    this.pages.selectedPage = this.pages.elements!.indexOf(top!.view)
  }
}
