// Makes the record by which people recognise a build later: in traces, in analytics and in the users' feedback.

import { readFileSync } from 'node:fs'
import { generateUID36 } from '../common/ids'
import type { BuildRecord } from '../server/classes/describeApplication'

const EDITION = 'vyk'
const EDITION_NAME = 'Consegne in città'

/** `BUILD_NUMBER` distinguishes the builds of a release. */
export function createBuildRecord(): BuildRecord {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string }
  return {
    buildVersion: `${generateUID36()}@${EDITION}-${process.env.BUILD_NUMBER ?? 0}`,
    buildName: `${EDITION_NAME} ${version}`,
    date: new Date().toISOString(),
    id: 'q2VtwUH7TJqYvF0sK1u3bQ==',
    name: 'VYK',
    forkID: '5c1f8a52-7d0e-4b9a-9f63-2e8b1c4d7a90',
    forkChainID: '0b7e3d16-94c2-4f58-a1de-6f2a9c5b8e37',
    projectID: 'e48d2b71-3a6f-4c05-8b92-d17c5f0a6e24',
    branch: 'master',
  }
}
