/** The folder of the sample app. `buildAll` can build it instead of the real one. */
export const SAMPLE_APP = 'test/app'
