// The stand-in for a program that people write with: the page that the app shows in a frame.

import { pageScript } from '../pageScript'
import { StandIn } from '../standIn'

/**
 * The script's relative address resolves beside /page/chatbotserver, to /page/chat.js, so these
 * two paths must stay in one folder. The script stands last because it looks up the heading, the
 * list, the form and the input as soon as it runs.
 */
const PAGE = `<!doctype html>
<html lang="it">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Chat</title>
<style>
  :root { color-scheme: light dark; font: 16px sans-serif; background: Canvas; color: CanvasText }
  body { display: flex; flex-direction: column; height: 100vh; margin: 0 }
  h1 { margin: 12px; font-size: 18px }
  ol { flex: 1; margin: 0; padding: 0 12px; overflow: auto; list-style: none }
  li { width: fit-content; max-width: 80%; margin: 8px 0; padding: 8px 12px; border-radius: 12px; background: #1f5d34; color: #fff }
  li.own { margin-left: auto; background: #444 }
  form { display: flex; gap: 8px; padding: 12px }
  input, button { min-height: 44px; padding: 0 12px; font: inherit }
  input { flex: 1; min-width: 0 }
</style>
<h1></h1>
<ol aria-live="polite"></ol>
<form><input aria-label="Messaggio" placeholder="Mi chiamo Ada" autocomplete="off"><button>Invia</button></form>
<script src="chat.js"></script>`

export function chatService(): StandIn {
  // Made once for each service, outside the handler, so that all requests for chat.js call the
  // same function.
  const script = pageScript(new URL('page.ts', import.meta.url))
  return new StandIn(({ path }) => {
    switch (path) {
      case '/page/chatbotserver':
        return { status: 200, headers: { 'content-type': 'text/html; charset=utf-8' }, body: PAGE }
      case '/page/chat.js':
        return script()
      default:
        return { status: 404 }
    }
  })
}
