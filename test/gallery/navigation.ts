// Pages one upon the other, and pages in dialogs, as the app opens them.

import { button, content, header, MainPage, navBar, page, screenOf, text, title } from '../../runtime'

/**
 * A page of this kind opens further pages of its own kind. It names them by the string 'Level',
 * which must stay equal to the name given to `screenOf`.
 */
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
}) {
  override onLoad(): void {
    // The stack belongs to the `Navigation` screen, so each level asks the app for that instance.
    // The cast is needed to reach `stack`.
    const { stack } = this.app.getDefaultInstance('Navigation') as Navigation
    const { header: top, content: samples } = this.page
    // This page is not yet counted in the stack. A length of 0 gives 'Pagina 1' without a back
    // button, a length of 1 gives 'Pagina 2' with one.
    const level = stack.length + 1
    top.bar.title.innerText = `Pagina ${level}`
    top.bar.backButton = level > 1
    samples.deeper.onClick = () => stack.push('Level', {})
    samples.dialog.onClick = () => stack.push('Level', { popup: true })
    samples.question.onClick = () => this.app.confirm('Tutto bene?')
  }
}

/**
 * It has no design of its own: the `stack` comes from `MainPage`, and what is seen are the pages
 * pushed onto it.
 */
export class Navigation extends screenOf('Navigation', {}, MainPage) {
  override onLoad(): void {
    // The frame must first be registered, because pages are opened through it.
    setTimeout(() => this.stack.push('Level', {}))
  }
}
