// The bank's question to the owner of a card.

const SHEET = `
dialog { border: 0; border-radius: 16px; padding: 24px; width: min(320px, 80vw); font: 16px/1.4 system-ui; color: #1d1d1f;
  box-shadow: 0 20px 60px #0006 }
dialog::backdrop { background: #0008 }
small { color: #6e6e73 }
p { margin: 8px 0 24px; font-size: 18px }
button { all: unset; box-sizing: border-box; width: 100%; padding: 12px; border-radius: 10px; text-align: center;
  cursor: pointer; font-weight: 600; color: #0a58ca }
button[value=yes] { background: #0a58ca; color: #fff; margin-bottom: 8px }
button:focus-visible { outline: 2px solid #0a58ca; outline-offset: 2px }`

/** True when the owner agrees. */
export function askOwner(question: string): Promise<boolean> {
  // The shadow root keeps the page's style away from the dialog, and the dialog's style away from
  // the page.
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'open' })
  root.innerHTML = `<style>${SHEET}</style><dialog><form method="dialog"><small>Banca di prova</small><p></p>
<button value="yes">Conferma</button><button value="no">Rifiuta</button></form></dialog>`
  // Set as text after the markup was parsed, so characters such as < in the question are shown and
  // not read as tags.
  root.querySelector('p')!.textContent = question
  // showModal throws for a dialog outside the document, so the host has to be appended first.
  document.body.append(host)
  const dialog = root.querySelector('dialog')!
  dialog.showModal()
  return new Promise((resolve) => {
    // A form with the method "dialog" closes the dialog and leaves the pressed button's value in
    // returnValue. Escape closes it without the value "yes", so that counts as a refusal.
    dialog.addEventListener('close', () => {
      host.remove()
      resolve(dialog.returnValue === 'yes')
    })
  })
}
