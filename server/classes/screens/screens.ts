// All screens of the app. Each says itself what it is opened with.

import type { ViewClass } from '../../runtime'
import { Login } from './account/login'
import { Home } from './catalogue/home'
import { Carrello } from './orders/checkout/checkout'
import { ThankYouPage } from './orders/summary'
import { Main } from './navigation/main'

export const screens: readonly ViewClass[] = [Main, Home, Carrello, ThankYouPage, Login]
