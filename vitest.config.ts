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
    testTimeout: 180_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
  },
})
