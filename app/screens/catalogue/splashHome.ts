// The first screen of an app for several towns. It asks first where the customer is.

import { box, button, content, footer, page, screenOf } from '../../../runtime'
import { resMap } from '../../resMap'
import { keepPlace } from '../../session/place'
import { Indirizzo } from '../../data/accounts/indirizzo'
import type { ChosenAddress } from '../../data/accounts/indirizzo'
import { Main } from '../navigation/main'

/**
 * Offers a single button that opens the map, and goes on to the home screen once an address comes
 * back. The tap and the answer are separate steps: onLoad connects the button, and onBack receives
 * what the closing map hands over. The chosen place is stored before Home is opened.
 */
export class SplashHome extends screenOf('SplashHome', {
  page: page({
    children: {
      footer: footer({
        children: {
          cntButton: box({
            className: 'px-3 pb-2',
            children: {
              btnScegliPosizione: button({
                label: 'Scegli posizione',
                icon: 'arrow-round-forward',
                iconPosition: 'right',
                color: 'secondary',
                block: true,
                round: true,
                debouncingTimeout: 2000,
              }),
            },
          }),
        },
      }),
      content: content({
        children: {
          container: box({
            className: 'agency-picture',
            style: { backgroundImage: `url('${resMap.get('pindro-logo')}')` },
          }),
        },
      }),
    },
  }),
}) {
  override onLoad(): void {
    // Each tap creates a new address, so nothing from an earlier visit to the map is carried over.
    this.page.footer.cntButton.btnScegliPosizione.onClick = () =>
      Main.push(this.app, 'GoogleMaps', { objIndirizzo: new Indirizzo(this.app) })
  }

  /** The map has closed, and gives the address that was chosen. */
  override onBack(_map: unknown, info: unknown): void {
    const { objIndirizzo } = info as Partial<ChosenAddress>
    // The map can close without a choice. The customer then stays here and can tap the button
    // again.
    if (!objIndirizzo) return
    keepPlace(this.app, objIndirizzo)
    Main.push(this.app, 'Home', { remove: true })
  }
}
