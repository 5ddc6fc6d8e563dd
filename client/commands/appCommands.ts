// Commands without an element: open and close views, ask the user in the browser's own dialogs, open addresses, keep
// cookies. Widget sets replace the dialogs by their own.

import type { RequirementList } from '../../common/screens'
import { plainText } from '../../common/texts'
import { loadBrokenPictures } from '../loading/brokenPictures'
import type { ViewDescription } from '../element/description'
import { endFirstLook } from '../firstLook/firstLook'
import type { MainFrame } from '../mainFrame'
import { reloadPage } from '../../common/lostScripts'
import { writeCookie } from '../browser/cookies'
import { openAddress } from '../browser/opening'
import type { OpenRequest } from '../browser/opening'
import { feedbackCommands } from '../session/feedback'
import { sharingCommands } from '../session/sharing'
import { testCommands } from '../session/testing'
import { loadStyle, updateTheme } from '../browser/style'
import type { StylePayload } from '../browser/style'
import { terminate } from '../session/termination'
import { View } from '../view'

export type AppCommand = (frame: MainFrame, content: unknown) => void

interface Question {
  txt?: string
  def?: string
  cbId?: string
}

interface CookieRequest {
  name: string
  value?: unknown
  /** Lifetime in days; zero or less deletes the cookie. */
  options?: { exdays?: number; path?: string; secure?: boolean; samesite?: string; isSent?: boolean }
}

interface WindowMessage {
  msg: unknown
  targetWindow?: string
  targetOrigin?: string
}

interface HistoryEntry {
  url?: string
  title?: string
  replace?: boolean
  [field: string]: unknown
}

/** Days that a cookie lasts when the app gives no number. */
const LONG_LIFE = 999
const DAY = 24 * 60 * 60 * 1000

const COMMANDS = {
  openView,
  closeView(frame: MainFrame, { id }: { id: string }) {
    const view = frame.client.eleMap.get(id)
    if (view instanceof View) view.close()
  },
  activateView(frame: MainFrame, { id }: { id: string }) {
    const view = frame.client.eleMap.get(id)
    if (view instanceof View) view.activate()
  },
  loadStyle: (frame: MainFrame, style: StylePayload) => loadStyle(frame, style),
  updateTheme: (frame: MainFrame, content: { theme: Record<string, unknown> }) =>
    updateTheme(frame, content.theme),
  loadResources(frame: MainFrame, { resList, cbId }: { resList: RequirementList; cbId?: string }) {
    if (!frame.loadRequirements(resList)) return
    frame.sendAnswer(cbId, { res: !frame.requirements.hasFailed(resList) })
  },
  startWithCookies: (frame: MainFrame, cookies: unknown) => frame.startWithCookies(cookies),
  alert: (_frame: MainFrame, text: string) => window.alert(text),
  confirm: (frame: MainFrame, { txt, cbId }: Question) =>
    frame.sendAnswer(cbId, { res: window.confirm(txt) }),
  prompt: (frame: MainFrame, { txt, def, cbId }: Question) =>
    frame.sendAnswer(cbId, { res: window.prompt(txt, def) ?? undefined }),
  // Popups belong to widget sets. Without one the question is answered at once, so that nobody waits for ever.
  popup: (frame: MainFrame, { cbId }: Question) => frame.sendAnswer(cbId, { res: undefined }),
  closePopup() {},
  eval: evaluate,
  setCookie,
  open: (frame: MainFrame, request: OpenRequest) => openAddress(frame, request),
  terminate: (frame: MainFrame, content?: { skipClose?: boolean }) => terminate(frame, content?.skipClose),
  loadBrokenPictures,
  reload: reloadPage,
  postMessage,
  historyPush,
  ...(typeof HAS_FIRST_LOOK === 'undefined' || HAS_FIRST_LOOK ? { endFirstLook } : {}),
  ...sharingCommands,
  ...feedbackCommands,
  ...testCommands,
}

export const baseCommands: ReadonlyMap<string, AppCommand> = new Map(
  Object.entries(COMMANDS as unknown as Record<string, AppCommand>),
)

function openView(frame: MainFrame, description: ViewDescription): void {
  if (!frame.loadRequirementsOf(description)) return
  const { client } = frame
  const view = new View(client, description)
  frame.views.push(view)
  // This comes first, because something may fail later: the native shell shows the app only after this message.
  frame.sendAppStart()
  view.build(description)
  if (frame.isEditing()) client.editor?.onOpenView(view)
}

/** Runs code of the app's author in the page. A promise can't travel, but what comes of it can. */
async function evaluate(
  frame: MainFrame,
  { jscode, cbId }: { jscode: string; cbId?: string },
): Promise<void> {
  try {
    // Under another name, `eval` runs the code in the page's scope, where it can't see this function's variables.
    // oxlint-disable-next-line no-eval -- running it is what the command is for
    const run = eval
    frame.sendAnswer(cbId, { res: await run(jscode) })
  } catch (error) {
    frame.sendAnswer(cbId, { err: error instanceof Error ? error.message : error })
  }
}

function setCookie(frame: MainFrame, { name, value, options = {} }: CookieRequest): void {
  const { exdays = LONG_LIFE, isSent, ...more } = options
  const { client, device } = frame
  if (!isSent && (client.isOffline() || device.operatingSystem === 'ios')) {
    device.postToShell({ obj: 'device-lscookies', id: 'setCookie', cnt: { name, value, exdays } })
    return
  }
  writeCookie(name, plainText(value ?? ''), { ...more, expires: new Date(Date.now() + exdays * DAY) })
}

function postMessage(frame: MainFrame, { msg, targetWindow, targetOrigin = '*' }: WindowMessage): void {
  const around = window.parent === window ? (window.opener as Window | null) : window.parent
  const target = targetWindow ? namedWindow(frame, targetWindow) : around
  target?.postMessage(msg, targetOrigin)
}

function namedWindow(frame: MainFrame, name: string): Window | undefined {
  const inPage = document.querySelector<HTMLIFrameElement>(`iframe[name="${CSS.escape(name)}"]`)
  return inPage?.contentWindow ?? frame.windows.get(name)
}

function historyPush(_frame: MainFrame, entry: HistoryEntry): void {
  const { url, title = '', replace } = entry
  if (replace) history.replaceState(entry, title, url)
  else history.pushState(entry, title, url)
  if (title) document.title = title
}
