/** Folder of the app that shows what the runtime does; `buildAll` takes it in place of the real one. */
export const SAMPLE_APP = 'test/app'
