/*
 * Puts a chat widget on a page beside an ordinary list field, and uses a text below them to show
 * that the app hears the chat's messages.
 */
import { input, item, list, screenOf, text } from '../../runtime'
import { chatView } from '../../runtime/view/sets/chat'
import { samplePage } from './sample'

export class Chat extends screenOf('Chat', {
  page: samplePage('Conversazione', {
    list: list({ children: { row: item({ children: { nome: input({ label: 'Nome' }) } }) } }),
    chat: chatView({
      serverUrl: '/standIns/chat',
      title: 'Aiuto',
      DOMAccess: 'rw',
      enabled: true,
      style: { height: '400px' },
    }),
    heard: text(),
  }),
}) {
  override onBuild(): void {
    const { chat, heard } = this.page.samples
    // The text is fixed, so a second message leaves it looking the same.
    chat.onMessage = () => (heard.innerText = 'L’app ha ricevuto un messaggio.')
  }
}
