// All screens of the app. Each says itself what it is opened with.

import type { ViewClass } from '../../runtime'
import { Home } from './catalogue/home'
import { Main } from './navigation/main'

export const screens: readonly ViewClass[] = [Main, Home]
