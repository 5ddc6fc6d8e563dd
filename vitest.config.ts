import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['**/*.test.ts'],
    globalSetup: [
      'test/support/globalPostgres.ts',
      'test/support/globalBuilds.ts',
      'test/support/globalServers.ts',
    ],
    // Generous, because a busy machine must not fail a sound test.
    testTimeout: 60_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
  },
})
