// Writes the templates of the app's mails. A name between two pairs of percent signs is a place that is filled when the
// mail is sent. Mail programs hardly support style sheets, so each element has its own style, and tables make the
// layout.

import { cell, row } from '../mail/markup'
import type { MAIL_TEMPLATES } from '../resMap'

export type MailTemplate = keyof typeof MAIL_TEMPLATES
type OrderMail = Exclude<MailTemplate, 'templateEmailUtente'>

const FONT = "font-family: Lato, 'Helvetica Neue', Arial, sans-serif"
const SMALL = 'font-size: 13px; line-height: 1.5; color: #888'
const TABLE = 'cellpadding="0" cellspacing="0" style="width: 100%; border-collapse: collapse'
/** These colours can be seen on white and on black. */
const HEADING = 'padding: 8px 6px; background: rgba(128, 128, 128, 0.2); font-weight: bold; text-align: left'
const RIGHT = `${HEADING}; text-align: right`

export function drawMailTemplate(name: MailTemplate): string {
  return name === 'templateEmailUtente' ? accountMail() : orderMail(name)
}

function accountMail(): string {
  return page(
    '%%nomeApp%%',
    600,
    `<p style="margin: 0; padding: 24px 0; text-align: center">
      <img src="%%imgLogo%%" alt="logo-verdil" width="300" style="max-width: 100%; height: auto">
    </p>
    <div style="padding: 24px; background: #fff; font-size: 16px; line-height: 1.5; text-align: left">
      <p style="margin: 0 0 16px; font-size: 20px"><b>%%titolo%%</b></p>
      <p style="margin: 0">%%testo%%</p>
    </div>
    <div style="padding: 24px 0; text-align: center; ${SMALL}">
      <p style="margin: 0 0 8px"><b><a href="%%urlBackend%%" style="color: #222">%%labelBackend%%</a></b></p>
      <p style="margin: 0">Lunaverde<br>%%azienda%%</p>
    </div>`,
    { background: '#f4f4f4' },
  )
}

function orderMail(name: OrderMail): string {
  const isOrder = name === 'emailOrdine'
  return page(
    'stampa-ordine',
    800,
    `<div>%%benvenuto%%</div>
    <div>%%testoApertura%%</div>
    ${name === 'emailEsitoPrenotazione' ? '<div>%%esitoRichiesta%%</div>' : ''}
    <table ${TABLE}; margin: 16px 0; font-size: 14px; line-height: 1.5">
      ${row(cell(5, head()))}
      ${row(cell(5, isOrder ? beside(customer(), address()) : customer()))}
      ${row(cell(5, isOrder ? lines('noteProd', 'msgRegalo', 'premio') : beside('%%note%%', '%%noteProd%%')))}
      ${isOrder ? delivery() : ''}
      ${row(heading(2, 'Prodotto', `${HEADING}; width: 100%`), heading(1, 'Prezzo', RIGHT), heading(1, 'Quantità', RIGHT), heading(1, 'Totale', RIGHT))}
      %%tplOrdineDettaglio%%
      %%ftrTotali%%
      ${row(cell(5, '%%divFattura%%'))}
      ${row(cell(5, '%%testoChiusura%%'))}
      ${row(cell(5, `<span style="${SMALL}">powered by</span><br><img src="%%imageUrl%%" alt="" style="max-height: 60px; max-width: 150px">`))}
    </table>`,
    { language: '%%lingua%%' },
  )
}

function head(): string {
  const logo =
    '<img src="%%logoNegozio%%" alt="" style="max-height: 100px; max-width: 100px; padding-right: 12px">'
  const sender = `<b>%%ragSocNegozio%%</b><br>%%emailNegozio%%<br>%%telNegozio%%<br>%%indNegozio%%`
  return beside(
    `<table cellpadding="0" cellspacing="0"><tr><td>${logo}</td><td style="${SMALL}">${sender}</td></tr></table>`,
    'Num.ns.rif #: %%numOrdine%%<br>Data: %%dataOrdine%%',
  )
}

function customer(): string {
  return '<b>Dati utente</b><br>%%ragSocDest%%<br>%%indDest%%<br>%%emailDest%%<br>%%telDest%%'
}

function address(): string {
  return '<b>Dati di spedizione</b><br>%%ragSocSped%%<br>%%indSped%%<br>%%telSped%%<br>%%notaSped%%'
}

/** Places contents side by side, or below each other when there isn't enough room. */
function beside(...contents: string[]): string {
  const style =
    'display: inline-block; width: 49%; min-width: 260px; padding-bottom: 8px; vertical-align: top'
  return contents.map((content) => `<div style="${style}">${content}</div>`).join('')
}

/** The delivery has its own table, because on a phone its columns need other widths than those of the products. */
function delivery(): string {
  const titles = ['Data consegna', 'Orario', 'Tipo consegna', 'Modalità di pagamento']
  const places = ['dataConsegna', 'fasciaOraria', 'tipoConsegna', 'modalitaPagamento']
  const rows = [
    row(...titles.map((title) => heading(1, title))),
    row(...places.map((place) => cell(1, `%%${place}%%`))),
  ]
  return row(cell(5, `<table ${TABLE}; font-size: 13px">${rows.join('')}</table>`, 'padding: 0'))
}

/** Lines that take no room while they are empty. */
function lines(...names: string[]): string {
  return names.map((name) => `<div>%%${name}%%</div>`).join('')
}

function heading(columns: number, text: string, style = HEADING): string {
  return `<th colspan="${columns}" style="${style}">${text}</th>`
}

/** Without a background colour, the mail gets the light or dark colours of its reader's screen. */
function page(
  title: string,
  width: number,
  content: string,
  { background, language = 'it' }: { background?: string; language?: string },
): string {
  const scheme = background ? 'light' : 'light dark'
  const colours = background
    ? `background: ${background}; color: #222`
    : 'background: Canvas; color: CanvasText'
  return `<!doctype html>
<html lang="${language}">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width">
    <meta name="color-scheme" content="${scheme}">
    <title>${title}</title>
  </head>
  <body style="margin: 0; padding: 12px; ${colours}; ${FONT}">
    <div style="max-width: ${width}px; margin: 0 auto">
    ${content}
    </div>
  </body>
</html>
`
}
