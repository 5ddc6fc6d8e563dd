// The collections of a shop that are more than its children.

import { asc, desc, field, fn, innerJoin, leftJoin, op, table, value } from '../../database/query'
import type { QueryObject, TableToken } from '../../database/query'
import { ChiusuraNegozio, NegozioLingua } from '../DBVyk/shopTables'
import { allColumns, columns, inUserLanguage, ofParent } from './queries'

const SELECT = { dm: 'DBVyk', type: 's' } as const

export function testoInLingua(): QueryObject {
  return {
    ...SELECT,
    select: allColumns(NegozioLingua),
    from: [table('NegozioLingua')],
    where: [ofParent('IDNegozio'), inUserLanguage()],
  }
}

/** Delivery fees by the value of an order. */
export function scaglioni(): QueryObject {
  return tiers('Scaglione', 'DaEuro', 'AEuro')
}

/** Delivery fees by the way to the customer. */
export function scaglioniDistanza(): QueryObject {
  return tiers('ScaglioneDistanza', 'DaMetri', 'AMetri')
}

/** With the switch of the delivery type that each tier belongs to. */
function tiers(name: string, from: string, to: string): QueryObject {
  const keys = ['Codice', 'IDNegozioTipoConsegna', 'IDNegozio', 'TipoConsegna']
  return {
    ...SELECT,
    select: [...columns('S', ...keys, from, to, 'Costo'), field('Attivo', 'T')],
    from: [table(name, 'S'), joined('NegozioTipoConsegna', 'T', 'Codice', 'S', 'IDNegozioTipoConsegna')],
    where: [ofParent('IDNegozio', 'S')],
  }
}

export function categorieInLingua(): QueryObject {
  return {
    ...SELECT,
    select: [
      ...columns('C', 'Codice', 'IDNegozio', 'Attivo', 'IDIcona', 'Posizione'),
      ...columns('L', 'IDLingua', 'Descrizione'),
      field('Filename', 'I'),
    ],
    from: [
      table('CategoriaProdotto', 'C'),
      joined('CategorieProdottoLingue', 'L', 'IDCategoriaProdotto', 'C', 'Codice'),
      leftJoin(table('Icona', 'I'), op('=', field('IDIcona', 'C'), field('Codice', 'I'))),
    ],
    where: [ofParent('IDNegozio', 'C'), inUserLanguage('L')],
    order: [desc(field('Attivo', 'C')), asc(field('Descrizione', 'L'))],
  }
}

export function couponInLingua(): QueryObject {
  return {
    ...SELECT,
    select: [
      ...columns(
        'C',
        'Codice',
        'IDApp',
        'CodeCoupon',
        'IDNegozio',
        'ValiditaDal',
        'ValiditaAl',
        'Tipo',
        'Valore',
      ),
      ...columns('C', 'SpesaMinima', 'Destinatario', 'IDUtente', 'TipoUtilizzo', 'Usato', 'Visibile'),
      ...columns('L', 'Descrizione', 'IDLingua'),
      { ...field('Username', 'U'), alias: 'UsernameUte' },
      { ...field('Nome', 'N'), alias: 'NomeNegozio' },
    ],
    from: [
      table('Coupon', 'C'),
      joined('CouponLingua', 'L', 'IDCoupon', 'C', 'Codice'),
      joined('Negozio', 'N', 'Codice', 'C', 'IDNegozio'),
      leftJoin(table('Utente', 'U'), op('=', field('IDUtente', 'C'), field('Codice', 'U'))),
    ],
    where: [inUserLanguage('L'), ofParent('IDNegozio', 'C')],
    order: [asc(field('ValiditaDal', 'C'))],
  }
}

export function chiusureAttive(): QueryObject {
  return {
    ...SELECT,
    select: allColumns(ChiusuraNegozio),
    from: [table('ChiusuraNegozio')],
    where: [
      op('=', field('Attivo'), value(true)),
      op('>=', field('DataAl'), fn('today')),
      ofParent('IDNegozio'),
    ],
  }
}

function joined(name: string, alias: string, column: string, other: string, otherColumn: string): TableToken {
  return innerJoin(table(name, alias), op('=', field(column, alias), field(otherColumn, other)))
}
