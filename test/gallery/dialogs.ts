// Screens that open over a page: one that fills it, and a small box beside a button.

import { box, button, content, header, navBar, page, screenOf, text, title } from '../../runtime'
import { samplePage } from './sample'

/**
 * A full page with its own header and back button, opened as a modal popup by PageDialog.
 */
export class PasswordPage extends screenOf('PasswordPage', {
  page: page({
    children: {
      header: header({
        children: {
          bar: navBar({
            backButton: true,
            backButtonText: 'x Chiudi',
            children: { title: title({ text: 'Recupera password' }) },
          }),
        },
      }),
      content: content({
        padding: 'padding',
        children: {
          about: text({ text: 'Ti mandiamo una mail per scegliere una nuova password.' }),
          send: button({ label: 'Invia', block: true }),
        },
      }),
    },
  }),
}) {}

/**
 * Its root is a bare box instead of a page. BoxDialog shows it tied to a button, and its own done
 * button closes it.
 */
export class HintBox extends screenOf('HintBox', {
  hint: box({
    style: { padding: '16px' },
    children: {
      about: text({ text: 'Il codice è scritto sul retro della carta.' }),
      done: button({ label: 'Ho capito', size: 'small' }),
    },
  }),
}) {
  override onBuild(): void {
    this.hint.done.onClick = () => this.close()
  }
}

/**
 * The key open is a contract: both dialog screens look up page.samples.open to attach their
 * handler.
 */
const opener = (name: string) =>
  samplePage(name, { open: button({ label: 'Apri' }), other: text({ text: 'La pagina sotto' }) })

export class PageDialog extends screenOf('PageDialog', { page: opener('PageDialog') }) {
  override onLoad(): void {
    const open = (): unknown => PasswordPage.show(this.app, { mode: 'popup', modal: true })
    this.page.samples.open.onClick = open
    // The timer lets onLoad return before the dialog opens. The same function serves the click, so
    // the dialog can be reopened after closing.
    setTimeout(open)
  }
}

export class BoxDialog extends screenOf('BoxDialog', { page: opener('BoxDialog') }) {
  override onLoad(): void {
    // Renamed because open is needed for the function below; inside this method, button means the
    // widget and hides the imported builder.
    const { open: button } = this.page.samples
    // The id is read when the box opens, not when the handler is made.
    const open = (): unknown => HintBox.show(this.app, { mode: 'popup', ref: { id: button.id } })
    button.onClick = open
    setTimeout(open)
  }
}
