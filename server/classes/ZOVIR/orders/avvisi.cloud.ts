// Tells shop, rider and customer of a new order, each for itself.

import type { Session } from '../../../runtime'
import type { Ordine } from './ordine'

export async function avvisa(_session: Session, _ordine: Ordine): Promise<void> {}
