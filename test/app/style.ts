// The look of the sample app. Names with "$" are entries of the session's theme.

export const css = `
.frame {
  min-height: 100%;
  display: flex;
  flex-direction: column;
  background: #faf6ee;
  color: #2d2a26;
  font: 16px/1.5 system-ui, sans-serif;
}
.frame h1, .dialog h2 { font-size: 1.5rem; font-weight: 700; margin: 0 0 .75rem; }
.frame h2 { font-size: 1rem; font-weight: 600; margin: 1.75rem 0 .5rem; color: #7a6f60; }
.frame p { margin: 0 0 1rem; }
.bar {
  display: flex;
  flex-wrap: wrap;
  align-items: center;
  gap: .5rem 1.5rem;
  padding: .75rem 1rem;
  background: #2f5d50;
  color: #fff;
}
.brand { font-size: 1.125rem; font-weight: 700; }
.pages { display: flex; gap: .25rem; overflow-x: auto; }
.place { flex: 1; overflow: auto; padding: 1.25rem 1rem 3rem; }
.frame .version { border: 0; background: none; color: #ffffffb3; font-size: .75rem; font-weight: 400; }
.card {
  max-width: 34rem;
  margin: 0 auto;
  padding: 1.5rem;
  background: #fff;
  border-radius: 1rem;
  box-shadow: 0 1px 2px #2d2a2614, 0 8px 24px #2d2a2614;
}
.card.wide { max-width: 48rem; }
.frame button, .dialog button {
  padding: .5rem 1rem;
  border: 1px solid #d8cfbf;
  border-radius: .625rem;
  background: #fff;
  color: inherit;
  font: inherit;
  font-weight: 600;
  cursor: pointer;
}
.services { display: grid; grid-template-columns: repeat(auto-fill, minmax(12rem, 1fr)); gap: .5rem; }
.pages button { border-color: transparent; background: none; color: #fff; }
.pages .here { background: #ffffff26; }
.frame button.main, .dialog button.main { border-color: #c8553d; background: #c8553d; color: #fff; }
.frame button:focus-visible, .dialog button:focus-visible { outline: 3px solid #c8553d66; outline-offset: 1px; }
.line { display: flex; gap: .625rem; align-items: center; }
.line input { flex: 1; min-width: 0; }
.card .line p { flex: 1; margin: 0; }
.line.wrapped { flex-wrap: wrap; }
.line.wrapped input { flex: 1 1 8rem; }
.card .answer { min-height: 1.5em; margin: 1rem 0 0; color: #2f5d50; font-weight: 600; }
.frame input, .frame select, .frame textarea, .dialog input {
  box-sizing: border-box;
  padding: .5rem .75rem;
  border: 1px solid #d8cfbf;
  border-radius: .625rem;
  background: #fff;
  color: inherit;
  font: inherit;
}
.frame input:focus, .frame select:focus, .frame textarea:focus, .dialog input:focus {
  border-color: #c8553d;
  outline: 3px solid #c8553d33;
}
.frame .element-invalid, .dialog .element-invalid { border-color: #b3261e; background: #fdf1f0; }
.fields { display: grid; grid-template-columns: repeat(auto-fill, minmax(13rem, 1fr)); gap: 1rem; }
.field { display: flex; flex-direction: column; gap: .25rem; }
.field span { font-size: .875rem; font-weight: 600; color: #7a6f60; }
.field input, .field select, .field textarea { width: 100%; }
.field p { margin: 0; padding: .5rem 0; font-weight: 600; }
.field.checkbox, .field.radio { flex-direction: row-reverse; justify-content: flex-end; align-items: center; gap: .625rem; }
.field.checkbox input, .field.radio input { width: 1.25rem; height: 1.25rem; accent-color: #c8553d; }
.field.range input { padding: .5rem 0; border: 0; accent-color: #c8553d; }
.field.textarea { grid-column: 1 / -1; }
.known { display: grid; grid-template-columns: repeat(auto-fill, minmax(13rem, 1fr)); gap: .5rem 1rem; margin: 0; }
.known dt { font-size: .8125rem; font-weight: 400; color: #7a6f60; }
.known dd { margin: 0; min-height: 1.5em; font-family: ui-monospace, monospace; font-size: .875rem; overflow-wrap: anywhere; }
.list { list-style: none; margin: 1rem 0 0; padding: 0; }
.list li { display: flex; align-items: center; border-bottom: 1px solid #eee6d8; }
.list .text { flex: 1; border: 0; text-align: left; font-weight: 500; padding: .75rem 0; }
.list .chosen, .list .chosen button { background: #f2ece0; }
.list .drop { border: 0; font-size: 1.25rem; color: #b3261e; }
.dialog {
  width: min(22rem, 80vw);
  padding: 1.5rem;
  border-radius: 1rem;
  background: #fff;
  color: #2d2a26;
  font: 16px/1.5 system-ui, sans-serif;
}
.dialog input { width: 100%; margin-bottom: 1rem; }
.dialog .line { justify-content: flex-end; }
.notices { margin: 1rem 0; }
.notices li { gap: .75rem; padding: .75rem; border: 0; border-radius: .625rem; background: #fdf1e4; margin-bottom: .5rem; }
.notices p { flex: 1; margin: 0; }
.list .sign { color: #7a6f60; font-size: .8125rem; letter-spacing: .05em; }
.talk { height: 18rem; margin: 1rem 0; border-radius: .625rem; overflow: hidden; }
.talk.quiet { height: 0; margin: 0 0 .75rem; }
.card .hint { margin: .5rem 0 1.25rem; color: #7a6f60; font-size: .875rem; }
@media (max-width: 30rem) {
  .pages { width: 100%; gap: 0; }
  .frame .pages button { flex: 1; padding: .5rem .25rem; font-size: .9375rem; }
}
`
