// What visitors may read of the shops. Only the back office changes them.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { CategoriaNegozio, VCategoriaNegozio } from './categoriaNegozio'
import { ChiusuraNegozio } from './chiusuraNegozio'
import { FasciaOraria, VFasceOrarie } from './fasciaOraria'
import { NegozioTipoConsegna } from './negozioTipoConsegna'
import { OrarioConsegnaNegozio } from './orarioConsegnaNegozio'
import { Scaglione, ScaglioneDistanza } from './scaglione'
import { ZonaConsegna, ZoneConsegnaApp } from './zonaConsegna'

/**
 * Each entry grants loading and names no right to save or delete. Phones load tiers, bands and
 * weekly hours directly by a filter, even before a customer signs in, so these are open to
 * everybody. Zones and closures are reached through the collections of a shop, and their right
 * depends on that parent. Keep this difference when adding a class.
 */
export const shopRights: readonly CloudPart[] = [
  cloudPart(NegozioTipoConsegna, { load: 'everybody' }),
  cloudPart(Scaglione, { load: 'everybody' }),
  cloudPart(ScaglioneDistanza, { load: 'everybody' }),
  cloudPart(FasciaOraria, { load: 'everybody' }),
  cloudPart(VFasceOrarie, { load: 'everybody' }),
  cloudPart(OrarioConsegnaNegozio, { load: 'everybody' }),
  cloudPart(CategoriaNegozio, { load: 'everybody' }),
  cloudPart(VCategoriaNegozio, { load: 'everybody' }),
  cloudPart(ZonaConsegna, { load: 'parent' }),
  cloudPart(ZoneConsegnaApp, { load: 'parent' }),
  cloudPart(ChiusuraNegozio, { load: 'parent' }),
]
