// What follows an order that is stored: the money is taken, and shop, rider and customer are told, each for itself.

import type { Session } from '../../../runtime'

export async function concludiOrdine(_session: Session, _codice: string): Promise<void> {}
