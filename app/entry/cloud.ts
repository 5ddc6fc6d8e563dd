// Starts the application's process on the cloud.

import { startOnCloud } from '../../runtime/entry/cloud'
import { describeApplication } from '../describeApplication'
import { registerDBVyk } from '../tables/dbVyk'

/** The build puts the app's classes beside this script. */
const CLASSES = new URL('./classes.js', import.meta.url).href

await startOnCloud(
  (application, OwnDatabase) => {
    describeApplication(application)
    registerDBVyk(application, OwnDatabase)
  },
  () => import(CLASSES),
)
