// Banners, news, offers, push campaigns, coupons and rewards.

import type { TableDefinition } from '../../runtime'

/** A banner of the home screen. `Link` leads to what `Tipo` names. */
export const Banner = {
  id: 'g87w1LQ2nKMFhs2I6mnp3g==',
  name: 'Banner',
  fields: [
    { id: '6ve9/20BMfv/SRDgSrsAdg==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'QTka+mi6q2MFBErBq/9KuA==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: '5L2trY+l7FYBcQUKzVuPDQ==', name: 'DataInizio', datatype: 'dt', notn: true },
    { id: 'Bb2CjY+keyzkQFln6YB7SA==', name: 'DataFine', datatype: 'dt', notn: true },
    { id: '2fE+7Si6f9KI9q8RqMjNsQ==', name: 'Attiva', datatype: 'b', notn: true },
    { id: 'v6jE54N3L2AZO7UMYZ81wg==', name: 'Tipo', datatype: 'i', maxlen: 32 },
    { id: 'rRa4jxqW1LzW/ypXE8BM4Q==', name: 'Link', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** The title, description and image of a banner in one language. */
export const BannerLingua = {
  id: 'WczPt7sRMsbq1uKB43Qo0g==',
  name: 'BannerLingua',
  fields: [
    { id: 'RGY0go9peAkzX59gMcJpjg==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'GhZjQeGmtIhO00dyq07pgg==', name: 'IDBanner', datatype: 'id', maxlen: 36, notn: true },
    { id: 'Wer3j3Shkdx5mOVJHEqy0w==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'lD3r9Y6KfHuCLOdEZXZPyw==', name: 'Titolo', datatype: 'vc', maxlen: 80 },
    { id: 'atqcL9zqUgOy+l5xh31sSA==', name: 'Descrizione', datatype: 'vc', maxlen: 100 },
    { id: 'KHVEgfISRqcTWnX2tgq3GA==', name: 'Immagine', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** A news item. */
export const News = {
  id: 'wjrQT92rDZ5jr0D0htgBKg==',
  name: 'News',
  fields: [
    { id: 'fgnFMurLeiLCWLjSQGXEVQ==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'jBOjIuDZf0847LFmyV4jJg==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: '0EhqQpIohggnp1cgq1EZzw==', name: 'DataInizio', datatype: 'dt', notn: true },
    { id: '1kNxtITBUIHoDtH+i0Tarw==', name: 'DataFine', datatype: 'dt', notn: true },
    { id: '+dg0amivKP7twb6/zl2w8g==', name: 'Tipo', datatype: 'i', maxlen: 32, notn: true }, // vlTipoCollegamento
    { id: 'bEAXgy+ZvfunxLibixeYKg==', name: 'Link', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** The texts and pictures of a news item in one language. */
export const NewsLingua = {
  id: 'j6E2fssNdB0sKmVfPH4tmw==',
  name: 'NewsLingua',
  fields: [
    { id: 'NHkJwHrmYxCdVCa9el0dgw==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'rjCBAx75gCVMgNzBmbsBMg==', name: 'IDNews', datatype: 'id', notn: true },
    { id: 'BUBZsM2Ep5Fn99P5bW8ymw==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'XE+ep1D3CfHiVBehisIx3g==', name: 'Titolo', datatype: 'vc', notn: true },
    { id: 'ROQB0mI6+qab9+2nEPWdQA==', name: 'Sottotitolo', datatype: 'vc' },
    { id: 'emTLKBWo06nGV2eyjliQlg==', name: 'Descrizione', datatype: 'cl', notn: true },
    { id: '8fM4YnrZyuWPQbnI9ecMWw==', name: 'Immagine1', datatype: 'vc' },
    { id: 'YXEwNZiY8wm2skPpkdhtPw==', name: 'Immagine2', datatype: 'vc' },
  ],
  fks: [
    {
      id: 'hTtam0CgHDcAmCJLnFgNyw==',
      name: 'fk_newslingua_news',
      t: 'News',
      ur: 'n',
      dr: 'c',
      refs: { 'rjCBAx75gCVMgNzBmbsBMg==': 'Codice' }, // IDNews
    },
  ],
} as const satisfies TableDefinition

/** An offer. */
export const Offerta = {
  id: '5yRASx2dqVlisvP4qh+2xg==',
  name: 'Offerta',
  fields: [
    { id: 'YECEt+cyMv8MCtyFR24t5w==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: '6jxYj1mZ/FiuvcnBlvwjMA==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'q4zjfPoR9vf8EI5YNN8QDA==', name: 'DataInizio', datatype: 'dt', notn: true },
    { id: 'oRaBaS8yKi66UsUcrjcCJg==', name: 'DataFine', datatype: 'dt', notn: true },
    { id: 'o8SrEbkT+83n7IcSarVhQQ==', name: 'Tipo', datatype: 'i', maxlen: 32 }, // vlTipoCollegamento
    { id: 'e5qvpe58R2LjEjVm9NIBiA==', name: 'Attiva', datatype: 'b', notn: true },
    { id: '/9VuPaLwFYsAoe7ne+ot2w==', name: 'Link', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** The title, description and image of an offer in one language. */
export const OffertaLingua = {
  id: 'gvuFk5kU86Cg0Apfrx2pqw==',
  name: 'OffertaLingua',
  fields: [
    { id: 'N/LIJJxo6CNy5IsCNKT0Bw==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'clvtN76Rm9jV0b9p0z+M7w==', name: 'IDOfferta', datatype: 'id', notn: true },
    { id: '2vh12BEOlDr3fOYqS3aOiQ==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'mct7smR7CvQyv67pA5MmFg==', name: 'Titolo', datatype: 'vc', maxlen: 80, notn: true },
    { id: 'uA5q8wqvyfJLhelVuX4usQ==', name: 'Descrizione', datatype: 'vc', maxlen: 100 },
    { id: 'f5NN+os6HUpSMpdYq61wRg==', name: 'Immagine', datatype: 'vc' },
  ],
  fks: [
    {
      id: 'iJ4lv/hOh+Kz2elcnUpBCA==',
      name: 'Fk_OffertaLingua_Offerta',
      t: 'Offerta',
      ur: 'n',
      dr: 'c',
      refs: { 'clvtN76Rm9jV0b9p0z+M7w==': 'Codice' }, // IDOfferta
    },
  ],
} as const satisfies TableDefinition

/** A push campaign of an app. */
export const Notifica = {
  id: 'Bg6XYsfT1e4sbdqoLFpNag==',
  name: 'Notifica',
  fields: [
    { id: 'Gx25Dc0c38q8X66GbDKV0g==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'hWMu369Dl5ght6VDyEn+9g==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'TP1uAUZsDnelT49VSxgBCw==', name: 'DataInvio', datatype: 'dt', notn: true },
    { id: 'BfLn4rm9WLqm7atplk3g4Q==', name: 'OraInvio', datatype: 'i', maxlen: 32, notn: true },
    { id: 'c95y6TjBUIseha2wnOh60w==', name: 'Tipo', datatype: 'i', maxlen: 32 }, // vlTipoCollegamento
    { id: 'NMkBC4Af/HVDxa432QxNvQ==', name: 'Link', datatype: 'vc' },
    { id: 'Kmix8rfHf8JBbUbC9MFyiw==', name: 'DataInviata', datatype: 'dt' },
    { id: 'ZzewDFHzADzPSHmrgaAq1g==', name: 'Inviata', datatype: 'b', notn: true },
    { id: 'TR3IOEkNWk318kK1MwVcIg==', name: 'Destinatario', datatype: 'i', maxlen: 32, notn: true }, // vlDestinatarioNotifica
  ],
} as const satisfies TableDefinition

/** The title, description and image of a push campaign in one language. */
export const NotificaLingua = {
  id: '3H1H14AkcHPhcpZD40OPjw==',
  name: 'NotificaLingua',
  fields: [
    { id: 'ZJ3KzSwGQf1kX/8lHMBT4g==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'eg1z7aV2idbgyEUQT2slTg==', name: 'IDNotifica', datatype: 'id', notn: true },
    { id: 'vo/01DOsICzYNK5OyZhIqg==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'w7vxwBYu9BOkRVPtwGD4kw==', name: 'Titolo', datatype: 'vc', maxlen: 80, notn: true },
    { id: 'BG6/ZJMLtmNTDeRleI4i7A==', name: 'Descrizione', datatype: 'vc', maxlen: 100 },
    { id: 'yklI9RoEi3MAFTX/f7y9ng==', name: 'Immagine', datatype: 'vc' },
  ],
  fks: [
    {
      id: '5dTHsFs9rRooHPdDLNWSLg==',
      name: 'Fk_OffertaLingua_0_Notifica',
      t: 'Notifica',
      ur: 'n',
      dr: 'c',
      refs: { 'eg1z7aV2idbgyEUQT2slTg==': 'Codice' }, // IDNotifica
    },
  ],
} as const satisfies TableDefinition

/** A coupon of a shop. */
export const Coupon = {
  id: 'a5kdPIxxuX3pT6ZrK+LSSQ==',
  name: 'Coupon',
  fields: [
    { id: 'Z6evx2Xh6pzftLIXbQfczw==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'XCxbU9h2xHocqOMmm2/shQ==', name: 'IDApp', datatype: 'vc', notn: true },
    { id: 'eXFt5qGcmQ05/int8q3Fag==', name: 'CodeCoupon', datatype: 'vc', maxlen: 10, notn: true },
    { id: '3TS9UqZKzwXs9pc+rpRDaw==', name: 'IDNegozio', datatype: 'id', maxlen: 36, notn: true },
    { id: 'zN0Ceqgslv4mO/+FDHqYuQ==', name: 'ValiditaDal', datatype: 'dt', notn: true },
    { id: '5RhJJw9IArjTY348NGWo2A==', name: 'ValiditaAl', datatype: 'dt', notn: true },
    { id: 'nVvSFF9RZtZ6km1dLZ1lhw==', name: 'Tipo', datatype: 'i', maxlen: 32, notn: true }, // vlTipoCoupon
    { id: 'QbQTntx0Qe1o5J09PQBSjg==', name: 'Valore', datatype: 'd', maxlen: 10, scale: 2, notn: true },
    { id: 's0aOvFWXbG7xxhRjC/N3Ow==', name: 'SpesaMinima', datatype: 'd', maxlen: 10, scale: 2 },
    { id: 'z9DSTzyVuQTW3gbolLXVuw==', name: 'Destinatario', datatype: 'i', maxlen: 32, notn: true }, // vlDestinatarioCoupon
    { id: 'dVuNRrMj3UZRktv8qk4dIA==', name: 'IDUtente', datatype: 'id', maxlen: 36 },
    { id: 'UWyxPObPPyygX6KQU+7wJA==', name: 'TipoUtilizzo', datatype: 'i', maxlen: 32 }, // vlTipoUtilizzo
    { id: 'cf+s+wQK7RAfGd6GoHq72Q==', name: 'Usato', datatype: 'b' },
    { id: 'POCAqwl1UzxjVJnmq4wmiw==', name: 'Visibile', datatype: 'b' },
  ],
} as const satisfies TableDefinition

/** The description of a coupon in one language. */
export const CouponLingua = {
  id: 'lau43RVDOQjbMGtpWCl65g==',
  name: 'CouponLingua',
  fields: [
    { id: 'tpgP6gbias4YTV/c9IGFDw==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'YWY9XjCh/n2+Y5gM6fcXIg==', name: 'IDCoupon', datatype: 'id', notn: true },
    { id: 'ZUMyOnx7DO3Nz2//mGaSwQ==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'QZOJQ0FIRNfoop6Mgy7wJw==', name: 'Descrizione', datatype: 'vc', notn: true },
  ],
  fks: [
    {
      id: 'bTA/0FTU35PM4hwCgmApOA==',
      name: 'Fk_CouponLingua_Coupon',
      t: 'Coupon',
      ur: 'n',
      dr: 'c',
      refs: { 'YWY9XjCh/n2+Y5gM6fcXIg==': 'Codice' }, // IDCoupon
    },
  ],
} as const satisfies TableDefinition

/** A reward that customers get for their points. */
export const Premio = {
  id: 'x9izsWQNwBCMZYzA/FDypw==',
  name: 'Premio',
  fields: [
    { id: 'zztuBjaTY0IpYr4V+oW35w==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'pPf3kfUjeytRq4lcxJx/oQ==', name: 'Immagine', datatype: 'vc' },
    { id: 'gtfJ9tOL5+cPEzenoKyi6Q==', name: 'Punti', datatype: 'i', maxlen: 32, notn: true },
    { id: 'F0S4yxeTou3tgx50Q8tFqw==', name: 'DataDa', datatype: 'dt', notn: true },
    { id: '751rZrLUOKktReh0pgY2tw==', name: 'DataA', datatype: 'dt', notn: true },
    { id: 'GJMDSiLNfXf/DOw82UpwlA==', name: 'IDApp', datatype: 'vc', notn: true },
  ],
} as const satisfies TableDefinition

/** The description of a reward in one language. */
export const PremioLingua = {
  id: 'cFsf1A1sjG/GCdHITe1v+A==',
  name: 'PremioLingua',
  fields: [
    { id: 'kvYYYy9I3UUxDolaKVLAZQ==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'A/RgmiL2MCbnvv8aKghLtg==', name: 'IDPremio', datatype: 'id', notn: true },
    { id: 'I/Nkc78koDDY1WFoQ/emig==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'Vcf7mXnUhDZMsksVrhVxEA==', name: 'Descrizione', datatype: 'vc', notn: true },
  ],
  fks: [
    {
      id: 'Z2NKAARrtqdXDUbpKIhNRA==',
      name: 'Fk_PremioLingua_Premio',
      t: 'Premio',
      ur: 'n',
      dr: 'c',
      refs: { 'A/RgmiL2MCbnvv8aKghLtg==': 'Codice' }, // IDPremio
    },
  ],
} as const satisfies TableDefinition
