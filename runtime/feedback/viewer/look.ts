// How the trace viewer looks. It takes nothing from the app's look, which may be of any kind.

import { span } from '../../view/design'

/**
 * The page is exactly as high as the window and only `.trace-rows` scrolls, so the bar above stays
 * in view. `pre-line` keeps the line breaks of a message. Up to 600 pixels the long text takes a
 * line of its own below the time and the name.
 */
export const css = `
.trace {
  display: flex;
  flex-direction: column;
  box-sizing: border-box;
  width: 100%;
  height: 100dvh;
  background: #f2f3f5;
  color: #1d1f23;
  color-scheme: light;
  font: 15px/1.4 system-ui, sans-serif;
}
.trace-bar {
  display: flex;
  flex-wrap: wrap;
  align-items: center;
  gap: 12px;
  padding: 16px;
  font-weight: 600;
}
.trace input, .trace button {
  box-sizing: border-box;
  height: 36px;
  margin: 0;
  padding: 0 12px;
  border: 1px solid #b4b8bf;
  border-radius: 6px;
  background: #fff;
  color: inherit;
  font: inherit;
  font-weight: 400;
}
.trace button { cursor: pointer; }
.trace a { color: #0b57d0; }
.trace-rows { flex: 1 1 0; overflow-y: auto; }
.trace-row {
  display: flex;
  align-items: center;
  gap: 8px;
  margin: 0 16px 8px;
  padding: 12px;
  border-radius: 6px;
  background: #fff;
}
.trace-names { background: none; font-weight: 600; }
.trace-rows .trace-opens { cursor: pointer; }
.trace-time { flex: 0 0 96px; }
.trace-name { flex: 1 1 20%; overflow-wrap: anywhere; }
.trace-rest { flex: 3 1 45%; overflow-wrap: anywhere; white-space: pre-line; }
.trace-more { display: block; color: #5c6068; font-size: 13px; }
.trace .trace-alarm { color: #b3261e; font-weight: 600; }
@media (max-width: 600px) {
  .trace-row { flex-wrap: wrap; }
  .trace-rest { flex-basis: 100%; }
}
`

/**
 * Without an argument the property is left out altogether, for cells that get their text later. An
 * empty string still counts as a text.
 */
export const cell = (text?: string) => span(text === undefined ? {} : { text })
