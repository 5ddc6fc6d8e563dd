// The library for editing code. It is loaded when the first editor is seen, languages and looks when one is asked for.

import { config, edit } from 'ace-code'
import type { Ace } from 'ace-code'
import { keyWordCompleter, snippetCompleter, textCompleter } from 'ace-code/src/ext/language_tools'
import { plainText } from '../../../common/texts'
import type { Completion } from '../../../common/widgets/editors'
import { isOnDark } from '../kit/shownColour'
import type { Wrapped } from '../kit/wrappedWidget'
import type { CodeSettings } from './code'
import { ownWords } from '../kit/ownWords'

/**
 * Each entry is a function, so a language is fetched only when the library asks for it. The key is
 * the last part of the library's name for it: csharp stands for ace/mode/csharp. A language that
 * isn't listed can't be chosen, since pathOf refuses it.
 */
const MODES: Readonly<Record<string, () => Promise<unknown>>> = {
  batchfile: () => import('ace-code/src/mode/batchfile'),
  c_cpp: () => import('ace-code/src/mode/c_cpp'),
  clojure: () => import('ace-code/src/mode/clojure'),
  csharp: () => import('ace-code/src/mode/csharp'),
  css: () => import('ace-code/src/mode/css'),
  csv: () => import('ace-code/src/mode/csv'),
  dart: () => import('ace-code/src/mode/dart'),
  diff: () => import('ace-code/src/mode/diff'),
  django: () => import('ace-code/src/mode/django'),
  dockerfile: () => import('ace-code/src/mode/dockerfile'),
  ejs: () => import('ace-code/src/mode/ejs'),
  elixir: () => import('ace-code/src/mode/elixir'),
  elm: () => import('ace-code/src/mode/elm'),
  erlang: () => import('ace-code/src/mode/erlang'),
  fortran: () => import('ace-code/src/mode/fortran'),
  fsharp: () => import('ace-code/src/mode/fsharp'),
  gitignore: () => import('ace-code/src/mode/gitignore'),
  golang: () => import('ace-code/src/mode/golang'),
  graphqlschema: () => import('ace-code/src/mode/graphqlschema'),
  groovy: () => import('ace-code/src/mode/groovy'),
  handlebars: () => import('ace-code/src/mode/handlebars'),
  haskell: () => import('ace-code/src/mode/haskell'),
  html: () => import('ace-code/src/mode/html'),
  ini: () => import('ace-code/src/mode/ini'),
  java: () => import('ace-code/src/mode/java'),
  javascript: () => import('ace-code/src/mode/javascript'),
  json: () => import('ace-code/src/mode/json'),
  json5: () => import('ace-code/src/mode/json5'),
  jsp: () => import('ace-code/src/mode/jsp'),
  jsx: () => import('ace-code/src/mode/jsx'),
  julia: () => import('ace-code/src/mode/julia'),
  kotlin: () => import('ace-code/src/mode/kotlin'),
  latex: () => import('ace-code/src/mode/latex'),
  less: () => import('ace-code/src/mode/less'),
  lisp: () => import('ace-code/src/mode/lisp'),
  lua: () => import('ace-code/src/mode/lua'),
  makefile: () => import('ace-code/src/mode/makefile'),
  mariadb: () => import('ace-code/src/mode/mariadb'),
  markdown: () => import('ace-code/src/mode/markdown'),
  matlab: () => import('ace-code/src/mode/matlab'),
  mysql: () => import('ace-code/src/mode/mysql'),
  nginx: () => import('ace-code/src/mode/nginx'),
  nim: () => import('ace-code/src/mode/nim'),
  objectivec: () => import('ace-code/src/mode/objectivec'),
  ocaml: () => import('ace-code/src/mode/ocaml'),
  pascal: () => import('ace-code/src/mode/pascal'),
  perl: () => import('ace-code/src/mode/perl'),
  pgsql: () => import('ace-code/src/mode/pgsql'),
  php: () => import('ace-code/src/mode/php'),
  plsql: () => import('ace-code/src/mode/plsql'),
  powershell: () => import('ace-code/src/mode/powershell'),
  prolog: () => import('ace-code/src/mode/prolog'),
  properties: () => import('ace-code/src/mode/properties'),
  protobuf: () => import('ace-code/src/mode/protobuf'),
  python: () => import('ace-code/src/mode/python'),
  r: () => import('ace-code/src/mode/r'),
  razor: () => import('ace-code/src/mode/razor'),
  ruby: () => import('ace-code/src/mode/ruby'),
  rust: () => import('ace-code/src/mode/rust'),
  sass: () => import('ace-code/src/mode/sass'),
  scala: () => import('ace-code/src/mode/scala'),
  scheme: () => import('ace-code/src/mode/scheme'),
  scss: () => import('ace-code/src/mode/scss'),
  sh: () => import('ace-code/src/mode/sh'),
  sparql: () => import('ace-code/src/mode/sparql'),
  sql: () => import('ace-code/src/mode/sql'),
  sqlserver: () => import('ace-code/src/mode/sqlserver'),
  stylus: () => import('ace-code/src/mode/stylus'),
  svg: () => import('ace-code/src/mode/svg'),
  swift: () => import('ace-code/src/mode/swift'),
  tcl: () => import('ace-code/src/mode/tcl'),
  terraform: () => import('ace-code/src/mode/terraform'),
  text: () => import('ace-code/src/mode/text'),
  toml: () => import('ace-code/src/mode/toml'),
  tsx: () => import('ace-code/src/mode/tsx'),
  twig: () => import('ace-code/src/mode/twig'),
  typescript: () => import('ace-code/src/mode/typescript'),
  vbscript: () => import('ace-code/src/mode/vbscript'),
  verilog: () => import('ace-code/src/mode/verilog'),
  vhdl: () => import('ace-code/src/mode/vhdl'),
  vue: () => import('ace-code/src/mode/vue'),
  xml: () => import('ace-code/src/mode/xml'),
  yaml: () => import('ace-code/src/mode/yaml'),
  zig: () => import('ace-code/src/mode/zig'),
}
/**
 * Works like MODES, for the looks. DARK_THEME has to be one of these keys.
 */
const THEMES: Readonly<Record<string, () => Promise<unknown>>> = {
  chrome: () => import('ace-code/src/theme/chrome'),
  clouds: () => import('ace-code/src/theme/clouds'),
  cobalt: () => import('ace-code/src/theme/cobalt'),
  dawn: () => import('ace-code/src/theme/dawn'),
  dracula: () => import('ace-code/src/theme/dracula'),
  dreamweaver: () => import('ace-code/src/theme/dreamweaver'),
  eclipse: () => import('ace-code/src/theme/eclipse'),
  github: () => import('ace-code/src/theme/github'),
  github_dark: () => import('ace-code/src/theme/github_dark'),
  gruvbox: () => import('ace-code/src/theme/gruvbox'),
  monokai: () => import('ace-code/src/theme/monokai'),
  nord_dark: () => import('ace-code/src/theme/nord_dark'),
  one_dark: () => import('ace-code/src/theme/one_dark'),
  solarized_dark: () => import('ace-code/src/theme/solarized_dark'),
  solarized_light: () => import('ace-code/src/theme/solarized_light'),
  textmate: () => import('ace-code/src/theme/textmate'),
  tomorrow: () => import('ace-code/src/theme/tomorrow'),
  tomorrow_night: () => import('ace-code/src/theme/tomorrow_night'),
  twilight: () => import('ace-code/src/theme/twilight'),
  xcode: () => import('ace-code/src/theme/xcode'),
}
/** Texts that an editor with `snippets` offers in these languages. */
const SNIPPETS: typeof MODES = {
  c_cpp: () => import('ace-code/src/snippets/c_cpp'),
  clojure: () => import('ace-code/src/snippets/clojure'),
  css: () => import('ace-code/src/snippets/css'),
  dart: () => import('ace-code/src/snippets/dart'),
  diff: () => import('ace-code/src/snippets/diff'),
  django: () => import('ace-code/src/snippets/django'),
  erlang: () => import('ace-code/src/snippets/erlang'),
  graphqlschema: () => import('ace-code/src/snippets/graphqlschema'),
  haskell: () => import('ace-code/src/snippets/haskell'),
  html: () => import('ace-code/src/snippets/html'),
  java: () => import('ace-code/src/snippets/java'),
  javascript: () => import('ace-code/src/snippets/javascript'),
  jsp: () => import('ace-code/src/snippets/jsp'),
  lua: () => import('ace-code/src/snippets/lua'),
  makefile: () => import('ace-code/src/snippets/makefile'),
  markdown: () => import('ace-code/src/snippets/markdown'),
  perl: () => import('ace-code/src/snippets/perl'),
  php: () => import('ace-code/src/snippets/php'),
  python: () => import('ace-code/src/snippets/python'),
  r: () => import('ace-code/src/snippets/r'),
  razor: () => import('ace-code/src/snippets/razor'),
  ruby: () => import('ace-code/src/snippets/ruby'),
  sh: () => import('ace-code/src/snippets/sh'),
  sql: () => import('ace-code/src/snippets/sql'),
  sqlserver: () => import('ace-code/src/snippets/sqlserver'),
  tcl: () => import('ace-code/src/snippets/tcl'),
}
/** What opens with keys: the search, and the question for a line. */
const EXTENSIONS: typeof MODES = {
  prompt: () => import('ace-code/src/ext/prompt'),
  searchbox: () => import('ace-code/src/ext/searchbox'),
}
/**
 * These keys are the middle part of the library's names, as in ace/snippets/css or
 * ace/ext/searchbox, so they can't be renamed freely.
 */
const PARTS = { mode: MODES, theme: THEMES, snippets: SNIPPETS, ext: EXTENSIONS }

// The library loads them itself, and shows only what it was asked for last.
for (const [kind, modules] of Object.entries(PARTS))
  for (const [name, load] of Object.entries(modules))
    config.setModuleLoader(`ace/${kind}/${name}`, () =>
      load().catch((error: unknown) => {
        // The failure ends here. The promise below never settles, so the library gets neither an
        // error nor an empty module to work with.
        console.error(`The ${kind} of a code editor did not load:`, error)
        // The editor stays as it is.
        return new Promise(() => {})
      }),
    )

/** For a dark page, unless the screen names another. */
const DARK_THEME = 'github_dark'
/**
 * As localFilter this isn't a list of words: it takes away the completions that the library marks
 * as properties.
 */
const PROPERTIES_OUT = '§§'
/** Those of the library. An editor only has them once it offers completions. */
const SOURCES = [snippetCompleter, textCompleter, keyWordCompleter]

/**
 * Keeps the library's editor and the application side in step. Text from the app comes in through
 * show, and text from the user goes out through news, which compares it with known to send each
 * change once. Questions for completions wait in question until complete brings the list.
 */
export class CodeEditor {
  private readonly editor: Ace.Editor
  /** The text that both sides know. */
  private known = ''
  /**
   * True while show replaces the text, so that onInput doesn't send the app its own text back.
   */
  private isGiven = false
  /**
   * The words of the text that may be offered. Without a filter all of them are.
   */
  private filter: string | null | undefined
  /** Whoever types on asks again. The list opens with the answer to the first question. */
  private question: { answers: Ace.CompleterCallback[]; local: readonly Ace.Completion[] } | undefined

  constructor(
    node: HTMLElement,
    { options, value, ...settings }: CodeSettings,
    private readonly element: Wrapped,
  ) {
    // The library builds into a child of the node. That child needs a height, because the lines
    // inside don't give it one.
    node.replaceChildren(document.createElement('div'))
    const place = node.firstElementChild as HTMLElement
    place.style.height = '100%'
    // Its checks of the code would run in scripts of their own, which the page doesn't have. Tab writes in the code: the
    // keyboard enters it with Enter, and leaves it with Escape.
    this.editor = edit(place, { useWorker: false, enableKeyboardAccessibility: true, ...options })
    const { container, renderer, textInput } = this.editor
    textInput.getElement().ariaLabel ??= ownWords('Codice', 'Code')
    renderer.scroller.ariaLabel = ownWords(
      'Codice: con Invio si scrive, con Esc si esce',
      'Code: Enter begins to write, Escape leaves',
    )
    container.querySelector('.ace_gutter')!.ariaLabel = ownWords('Numeri delle righe', 'Line numbers')
    // The first text is shown before the listeners are there, so it sends no event.
    this.show(value)
    this.editor.on('change', (change) => this.onInput(change))
    this.editor.on('blur', () => this.onBlur())
    // This stands before change, which may switch completion on: the library puts in its own
    // completers only where there are none.
    if (element.asked.has('onCompleter')) this.askForCompletions()
    // A theme among the settings comes later in the object and so wins over the dark one.
    this.change({ ...(isOnDark(node) && { theme: DARK_THEME }), ...settings })
  }

  get text(): string {
    return this.editor.getValue()
  }

  get selected(): string {
    return this.editor.getSelectedText()
  }

  /**
   * Takes first settings and later changes alike. What is undefined isn't part of the change and
   * stays as it is. The answer is true because no change needs a new editor.
   */
  change({ options, theme, mode, value, disabled, localFilter, ...completions }: CodeSettings): true {
    const { editor } = this
    // The general options come first, so a setting of its own wins where both name the same thing.
    if (options) editor.setOptions(options)
    // Both are undefined when no name is given or the name isn't listed, and then the editor keeps
    // what it has.
    const [look, language] = [pathOf('theme', THEMES, theme), pathOf('mode', MODES, mode)]
    if (look) editor.setTheme(look)
    if (language) editor.session.setMode(language)
    if (value !== undefined) this.show(value)
    // Comparing with true makes a null, a setting that was taken away, count as false. The
    // switches for completion below do the same.
    if (disabled !== undefined) editor.setReadOnly(disabled === true)
    if (localFilter !== undefined) this.filter = localFilter
    const { basicAutocompletion, liveAutocompletion, snippets } = completions
    if (basicAutocompletion !== undefined)
      editor.setOption('enableBasicAutocompletion', basicAutocompletion === true)
    if (liveAutocompletion !== undefined)
      editor.setOption('enableLiveAutocompletion', liveAutocompletion === true)
    if (snippets !== undefined) editor.setOption('enableSnippets', snippets === true)
    return true
  }

  resize(): void {
    this.editor.resize()
  }

  /**
   * This counts as input of the user: it isn't marked as given, so the new text is sent with
   * onInput or on blur.
   */
  insert(text: string): void {
    this.editor.insert(text)
  }

  /**
   * Lines count from 1 here, whereas the rows in a completer's position count from 0.
   */
  goTo(line: number): void {
    this.editor.gotoLine(line)
  }

  find(text: string, all: boolean): void {
    if (all) this.editor.findAll(text)
    else this.editor.find(text)
  }

  /**
   * Gives one list to all who wait, with the local completions of the latest question in front. A
   * list that comes when nobody waits has no effect.
   */
  complete(list: readonly Completion[]): void {
    const { answers = [], local = [] } = this.question ?? {}
    // Forgotten before the answers are given, so that a question which an answer sets off isn't
    // wiped out.
    this.question = undefined
    for (const answer of answers) answer(null, [...local, ...list])
  }

  destroy(): void {
    this.editor.destroy()
  }

  /** Nobody can undo his way back to the text before, which may be that of another record. */
  private show(value: unknown): void {
    // A missing value shows as an empty text.
    const text = value ? plainText(value) : ''
    // The same text again is left alone, which keeps the cursor, the selection and the steps to
    // undo.
    if (text !== this.text) {
      // The library first takes the old text away. That is no news.
      this.isGiven = true
      const { editor } = this
      // Read before the text is replaced, since that moves the cursor.
      const cursor = editor.getCursorPosition()
      editor.session.setValue(text)
      // The app may write in capitals what is being typed.
      if (editor.isFocused()) editor.moveCursorToPosition(cursor)
      this.isGiven = false
    }
    // It may end its lines in another way.
    this.known = this.text
  }

  // --- What the user does ---

  private onInput(change: object): void {
    // Unless the app asked for onInput, typing sends nothing and the text waits for the blur.
    if (!this.element.asked.has('onInput')) return
    // The new value goes ahead of onInput in the same batch, so it is known when the event is
    // handled. For a text that the app gave, the event goes without a value.
    this.tell([...(this.isGiven ? [] : this.news()), ...this.element.eventIfAsked('onInput', change)])
  }

  /**
   * The order matters: first the value, then onChange, then onBlur. onChange is left out when
   * there is no news at this moment.
   */
  private onBlur(): void {
    const news = this.news()
    this.tell([
      ...news,
      ...(news.length > 0 ? this.element.eventIfAsked('onChange') : []),
      ...this.element.eventIfAsked('onBlur'),
    ])
  }

  /**
   * Not a mere question: it also marks the text as known, so a second call without typing in
   * between gives nothing. Call it only when the result is sent.
   */
  private news(): ReturnType<Wrapped['eventIfAsked']> {
    const { text } = this
    if (text === this.known) return []
    this.known = text
    return [this.element.changeEvent('value', text)]
  }

  /**
   * An empty list would be a message without content.
   */
  private tell(events: ReturnType<Wrapped['eventIfAsked']>): void {
    if (events.length > 0) this.element.client.mainFrame.sendEvents(events)
  }

  /** The library's own completions come first, then those of the application side. */
  private askForCompletions(): void {
    // This one completer takes the place of the library's list, which is why it has to ask the
    // SOURCES itself.
    this.editor.completers = [
      {
        getCompletions: (editor, session, pos, prefix, answer) => {
          const local: Ace.Completion[] = []
          // The result is used right after this loop without waiting, so a source that is added
          // must call back at once.
          for (const source of SOURCES)
            source.getCompletions(editor, session, pos, prefix, (_error, found) =>
              local.push(...(found ?? []).filter((item) => this.isOffered(item))),
            )
          // With nothing typed yet the app isn't asked, and the library's own completions are the
          // whole answer.
          if (!prefix) {
            answer(null, local)
            return
          }
          // Earlier answers are kept and the local completions replaced. If "a" and "ab" are typed
          // before the list arrives, both questions get it, with the local completions for "ab".
          this.question = { answers: [...(this.question?.answers ?? []), answer], local }
          const line = session.getLine(pos.row)
          // The token also takes in what stands before a dot: after "x = user.na" it is "user.na",
          // while the prefix is only "na". The pattern also matches nothing at all, so there is
          // always a result.
          const [token] = /[\w.]*$/.exec(line.slice(0, pos.column))!
          this.element.sendEvent('onCompleter', { prefix, pos, line, token })
        },
      },
    ]
  }

  /**
   * Properties depend on the marker alone, and words of the text on the filter. Other kinds, such
   * as key words, pass.
   */
  private isOffered({ meta, value }: Ace.Completion): boolean {
    if (meta === 'property') return this.filter !== PROPERTIES_OUT
    // The filter is searched as one text: "name,price" lets "price" through and keeps "count" out.
    // A part of a listed word, such as "pri", passes too.
    return meta !== 'local' || !this.filter || this.filter.includes(value ?? '')
  }
}

/** Names that aren't listed change nothing. */
function pathOf(kind: string, known: typeof MODES, name: string | null | undefined): string | undefined {
  // No name is nothing to warn of, unlike a name that isn't listed.
  if (!name) return undefined
  // Takes the long name as well as the short one: "ace/mode/css" and "css" both give "css", since
  // without a slash the cut is at 0.
  const short = name.slice(name.lastIndexOf('/') + 1)
  // Only own keys count. With a plain lookup a name such as "constructor" would be found on every
  // object.
  if (Object.hasOwn(known, short)) return `ace/${kind}/${short}`
  console.warn(`The code editor has no ${kind} "${short}"`)
  return undefined
}
