// Checks whether a customer could have chosen these options. The product's page offers no others, but requests can come
// from elsewhere.

import type { Translate } from '../../../runtime'
import { sameKey } from '../../../common/ids'
import { refusal } from '../../library/esitoFx'
import type { Esito } from '../../library/esitoFx'
import { inItalian } from '../../library/translation'
import { vlTipoAssemblato } from '../../valueLists/app'
import { hasOptions } from './productPrice'
import type { PricedProduct } from './productPrice'

/** The name in the customer's language. Options and groups without one aren't offered. */
interface Named {
  readonly Codice: string | null
  readonly Nome: string | null
}

export interface OfferedOption extends Named {
  readonly Prezzo: number | null
  /** The option is always chosen, and can't be removed. */
  readonly Fisso: boolean | null
}

export interface OptionGroup extends Named {
  readonly Obbligatorio: boolean | null
  /** The option can be taken several times. */
  readonly QtaVisibile: boolean | null
  readonly opzioni: readonly OfferedOption[]
}

export interface SentChoice {
  readonly IDOpzione: string
  readonly Quantita: number
}

interface Manner {
  readonly translate?: Translate
  /** True: the customer may take any number of options of a group, and at least one where he must choose. */
  readonly varianti?: boolean
}

const MANCANO_OPZIONI = { id: '2bH1xftSuPAHi+XuAi44lQ==', t: 'Compila tutte le opzioni obbligatorie' }

/** The answer has no text when the choice is impossible: no customer has made it in the app. */
export function checkChoice(
  prodotto: PricedProduct,
  groups: readonly OptionGroup[],
  scelte: readonly SentChoice[],
  { translate = inItalian, varianti = false }: Manner = {},
): Esito {
  const offered = hasOptions(prodotto) ? groups.filter(({ Nome }) => Nome) : []
  const chosen = offered.map((group) => choicesIn(group, scelte))
  const isPossible =
    chosen.flat().length === scelte.length &&
    offered.every((group, index) => canBeChosen(prodotto, group, chosen[index]!, varianti))
  if (!isPossible) return refusal('')
  const isMissing = offered.some(({ Obbligatorio }, index) => Obbligatorio && chosen[index]!.length === 0)
  return isMissing ? refusal(translate(MANCANO_OPZIONI)) : { EsitoBool: true, Testo: '' }
}

/** Whether a customer who ticks options can take several of the group. Of what costs nothing more, he gets one. */
export function canTickSeveral({
  Obbligatorio,
  opzioni,
}: Pick<OptionGroup, 'Obbligatorio' | 'opzioni'>): boolean {
  return !Obbligatorio && opzioni.every(({ Prezzo }) => (Prezzo ?? 0) > 0)
}

interface Choice {
  opzione: OfferedOption
  Quantita: number
}

function choicesIn({ opzioni }: OptionGroup, scelte: readonly SentChoice[]): Choice[] {
  return scelte.flatMap(({ IDOpzione, Quantita }) => {
    const opzione = opzioni.find(({ Codice, Nome }) => Nome && sameKey(Codice, IDOpzione))
    return opzione ? [{ opzione, Quantita }] : []
  })
}

function canBeChosen(
  prodotto: PricedProduct,
  group: OptionGroup,
  choices: readonly Choice[],
  varianti: boolean,
): boolean {
  const { opzioni, QtaVisibile } = group
  const hasFixed = opzioni.some(({ Nome, Fisso }) => Nome && Fisso)
  const severalTimes = !varianti && prodotto.Tipo === vlTipoAssemblato.Variabile && QtaVisibile
  if (choices.length === 0) return !hasFixed
  const most = varianti && !hasFixed && canTickSeveral(group) ? opzioni.length : 1
  return (
    new Set(choices.map(({ opzione }) => opzione)).size === choices.length &&
    choices.length <= most &&
    choices.every(
      ({ opzione, Quantita }) =>
        (!hasFixed || opzione.Fisso === true) &&
        Number.isSafeInteger(Quantita) &&
        Quantita >= 1 &&
        (Quantita === 1 || severalTimes === true),
    )
  )
}
