// The conversation's page. It knows one thing: whoever says his name finds it in the app's field "nome".

import { isRecord } from '../../../common/values'

interface Command {
  cmd: string
  args: { id?: string; params?: { title?: string; text?: string } }
}

const HELP = 'Dimmi come ti chiami, e scrivo il tuo nome nel campo qui sopra.'

/**
 * The order of the names must match the order of the types. The page loads this script after its
 * last element, so all four exist by now.
 */
const [title, list, form, field] = (['h1', 'ol', 'form', 'input'] as const).map((name) =>
  document.querySelector(name)!,
) as [HTMLElement, HTMLElement, HTMLFormElement, HTMLInputElement]

const tell = (chatEventId: string, content: object = {}): void =>
  parent.postMessage({ msg: { chatEventId, ...content } }, '*')

function show(text: string, isOwn = false): void {
  const line = document.createElement('li')
  line.textContent = text
  line.className = isOwn ? 'own' : ''
  list.append(line)
  line.scrollIntoView()
}

function hear(text: string): void {
  show(text, true)
  // Takes letters up to the first other character, so "mi chiamo Anna Rosa" gives "Anna". Without
  // a match, the empty list leaves name undefined, and HELP is the answer.
  const [, name] = /mi chiamo (\p{L}+)/iu.exec(text) ?? []
  const answer = name ? `Piacere, ${name}!` : HELP
  show(answer)
  const payload = name ? { DOMOperations: [{ description: `nome.value=${name}` }] } : {}
  tell('onMessage', { text: answer, payload })
}

form.addEventListener('submit', (event) => {
  event.preventDefault()
  const text = field.value.trim()
  if (text) hear(text)
  field.value = ''
})

addEventListener('message', ({ data, source }: MessageEvent<unknown>) => {
  // Only the window that holds the frame may give commands, and data without a body is dropped
  // before it is read as a Command.
  if (source !== parent || !isRecord(data) || !isRecord(data.body)) return
  const { args, cmd } = data.body as unknown as Command
  if (cmd === 'chatmessage' && args.params?.text) hear(args.params.text)
  else if (args.id === 'changetitle') title.textContent = args.params?.title ?? ''
  else if (args.id === 'focusinput') field.focus()
})

show(HELP)
// Comes last, when both listeners are in place, so a command sent in reply is heard.
tell('onLoad')
