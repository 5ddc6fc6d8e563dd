// The currency of each country, by its two-letter code. Some countries keep the code of an older currency.

/** Currencies that several countries use. */
const SHARED: Readonly<Record<string, string>> = {
  EUR: 'AD AT AX BE BL CY DE EE ES FI FR GF GP GR IE IT LU MC ME MF MQ MT NL PM PT RE SI SK SM TF VA YT',
  USD: 'AS BQ EC FM GU IO MH MP PR PW TC TL UM US VG VI',
  AUD: 'AU CC CX HM KI NF NR TV',
  XCD: 'AG AI DM GD KN LC MS VC',
  XOF: 'BF BJ CI GW ML NE SN TG',
  XAF: 'CF CG CM GA GQ TD',
  GBP: 'GB GG GS IM JE',
  NZD: 'CK NU NZ PN TK',
  ANG: 'AN CW SX',
  DKK: 'DK FO GL',
  NOK: 'BV NO SJ',
  XPF: 'NC PF WF',
  CHF: 'CH LI',
  ILS: 'IL PS',
  MAD: 'EH MA',
}

/** Currencies that begin with the code of their only country. */
const OWN =
  'AED AFN ALL AMD AOA ARS AWG AZN BAM BBD BDT BGN BHD BIF BMD BND BOB BRL BSD BTN BWP BYN BZD CAD ' +
  'CDF CLP CNY COP CRC CUP CVE CZK DJF DOP DZD EGP ERN ETB FJD FKP GEL GHS GIP GMD GNF GTQ GYD HKD ' +
  'HNL HRK HTG HUF IDR INR IQD IRR ISK JMD JOD JPY KES KGS KHR KMF KPW KRW KWD KYD KZT LAK LBP LKR ' +
  'LRD LSL LTL LVL LYD MDL MGA MKD MMK MNT MOP MRO MUR MVR MWK MXN MYR MZN NAD NGN NIO NPR OMR PAB ' +
  'PEN PGK PHP PKR PLN PYG QAR RON RSD RUB RWF SAR SBD SCR SDG SEK SGD SHP SLL SOS SRD STD SVC SYP ' +
  'SZL THB TJS TMT TND TOP TRY TTD TWD TZS UAH UGX UYU UZS VEF VND VUV WST YER ZAR ZMK ZWL'

export const COUNTRY_CURRENCIES: ReadonlyMap<string, string> = new Map([
  ...Object.entries(SHARED).flatMap(([currency, countries]) =>
    countries.split(' ').map((country) => [country, currency] as const),
  ),
  ...OWN.split(' ').map((currency) => [currency.slice(0, 2), currency] as const),
])
