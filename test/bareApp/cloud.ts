import { cloudPart, registerCloudParts } from '../../runtime'
import type { Application } from '../../runtime'
import { register as registerApp } from './app'
import { Store } from './shelf'

const store = cloudPart(Store, {
  call: {
    fetch: {
      by: 'everybody',
      run() {
        throw new Error('The shelf is empty')
      },
    },
  },
})

export function register(application: Application): void {
  registerApp(application)
  registerCloudParts(application, [store])
}
