// Writes the templates of the app's mails. A name between two pairs of percent signs is filled by whoever sends the mail.
// Mail programs know no style sheets worth the name, so every element carries its own style, and tables make the layout.

import type { MAIL_TEMPLATES } from '../server/classes/resMap'

/**
 * Only the type is imported, so nothing of the server is loaded for it when this runs.
 */
export type MailTemplate = keyof typeof MAIL_TEMPLATES
/**
 * A name added to MAIL_TEMPLATES lands here by itself, and is then drawn by orderMail without any
 * further change.
 */
type OrderMail = Exclude<MailTemplate, 'templateEmailUtente'>

/**
 * These pieces of style go into attributes in double quotes, so they may only contain single ones.
 * None ends with a semicolon; whoever joins two of them puts it between.
 */
const FONT = "font-family: Lato, 'Helvetica Neue', Arial, sans-serif; color: #222"
const SMALL = 'font-size: 13px; line-height: 1.5; color: #666'
const CELL = 'padding: 12px 8px; vertical-align: top; text-align: left'
const HEADING = 'padding: 8px; background: #eee; font-weight: bold; text-align: left'
/**
 * The alignment occurs twice in this style, and the later one wins.
 */
const RIGHT = `${HEADING}; text-align: right`

export function drawMailTemplate(name: MailTemplate): string {
  return name === 'templateEmailUtente' ? accountMail() : orderMail(name)
}

/**
 * Here even the title is a name to be filled. The grey background reaches page() as its last
 * argument, and the white box stands out from it.
 */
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
    '#f4f4f4',
  )
}

/**
 * The table has five columns, and the cells of each row drawn here must add up to that: the
 * product headings take 2 + 1 + 1 + 1. The names tplOrdineDettaglio and ftrTotali stand directly
 * between rows, so what fills them has to be whole rows, too. Browsers move other content out of a
 * table.
 */
function orderMail(name: OrderMail): string {
  // An order shows the delivery address, its time and the payment. The other mails have one wide
  // cell with the customer instead, and a row that shares its width between two notes, 3 + 2.
  const isOrder = name === 'emailOrdine'
  return page(
    'stampa-ordine',
    800,
    `<div>%%benvenuto%%</div>
    <div>%%testoApertura%%</div>
    ${name === 'emailEsitoPrenotazione' ? '<div>%%esitoRichiesta%%</div>' : ''}
    <table cellpadding="0" cellspacing="0" style="width: 100%; margin: 24px 0; border-collapse: collapse; font-size: 15px; line-height: 1.5">
      ${head()}
      ${isOrder ? customerAndDelivery() : row(cell(5, customer()))}
      ${isOrder ? row(cell(5, lines('noteProd', 'msgRegalo', 'premio'))) : row(cell(3, '%%note%%') + cell(2, '%%noteProd%%'))}
      ${isOrder ? delivery() : ''}
      ${row(heading(2, 'Prodotto') + heading(1, 'Prezzo', RIGHT) + heading(1, 'Quantità', RIGHT) + heading(1, 'Totale', RIGHT))}
      %%tplOrdineDettaglio%%
      %%ftrTotali%%
      ${row(cell(5, '%%divFattura%%'))}
      ${row(cell(5, '%%testoChiusura%%'))}
      ${row(cell(1, `<span style="${SMALL}">powered by</span><br><img src="%%imageUrl%%" alt="" style="width: 28vw; max-width: 150px">`) + '<td></td>'.repeat(4))}
    </table>`,
  )
}

/**
 * Spans 1 + 2 + 2 columns. The last cell repeats CELL before its own alignment, because a given
 * style replaces the default.
 */
function head(): string {
  const logo = '<img src="%%logoNegozio%%" alt="" style="width: 28vw; max-height: 100px; max-width: 150px">'
  const sender = `<b>%%ragSocNegozio%%</b><br>%%emailNegozio%%<br>%%telNegozio%%<br>%%indNegozio%%`
  return row(
    cell(1, logo) +
      cell(2, `<div style="${SMALL}">${sender}</div>`) +
      cell(2, 'Num.ns.rif #: %%numOrdine%%<br>Data: %%dataOrdine%%', `${CELL}; text-align: right`),
  )
}

function customer(): string {
  return '<b>Dati utente</b><br>%%ragSocDest%%<br>%%indDest%%<br>%%emailDest%%<br>%%telDest%%'
}

/**
 * Customer and address share the five columns as 3 + 2. Without a delivery, orderMail gives
 * customer() all five.
 */
function customerAndDelivery(): string {
  const address = '<b>Dati di spedizione</b><br>%%ragSocSped%%<br>%%indSped%%<br>%%telSped%%<br>%%notaSped%%'
  return row(cell(3, customer()) + cell(2, address))
}

/**
 * One row of headings and one of values. Both must keep the spans 1 + 1 + 1 + 2, or the values no
 * longer stand below their headings.
 */
function delivery(): string {
  return (
    row(
      heading(1, 'Data consegna') +
        heading(1, 'Orario') +
        heading(1, 'Tipo consegna') +
        heading(2, 'Modalità di pagamento'),
    ) +
    row(
      cell(1, '%%dataConsegna%%') +
        cell(1, '%%fasciaOraria%%') +
        cell(1, '%%tipoConsegna%%') +
        cell(2, '%%modalitaPagamento%%'),
    )
  )
}

/** Lines that take no room while they are empty. */
function lines(...names: string[]): string {
  // lines('noteProd', 'premio') gives <div>%%noteProd%%</div><div>%%premio%%</div>. An empty div
  // has no height, while a line break would leave a gap.
  return names.map((name) => `<div>%%${name}%%</div>`).join('')
}

function row(cells: string): string {
  return `<tr>${cells}</tr>`
}

/**
 * The content goes in as markup, without escaping.
 */
function cell(columns: number, content: string, style = CELL): string {
  return `<td colspan="${columns}" style="${style}">${content}</td>`
}

function heading(columns: number, text: string, style = HEADING): string {
  return `<th colspan="${columns}" style="${style}">${text}</th>`
}

/**
 * Mails set font and colour once on the body, and the elements inherit them unless they have their
 * own. The width is an upper limit in pixels, so the content shrinks on narrow screens.
 */
function page(title: string, width: number, content: string, background = '#fff'): string {
  return `<!doctype html>
<html lang="it">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width">
    <title>${title}</title>
  </head>
  <body style="margin: 0; padding: 16px; background: ${background}; ${FONT}">
    <div style="max-width: ${width}px; margin: 0 auto">
    ${content}
    </div>
  </body>
</html>
`
}
