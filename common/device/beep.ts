// Seconds.
const TONE = 0.2

/** A short tone for each second. */
export function beep(count: number): void {
  // Written as a negation so that NaN stops here too; `count <= 0` would let it through and open a
  // context that no tone closes.
  if (!(count > 0)) return
  const sound = new AudioContext()
  for (let second = 0; second < count; second++) {
    const tone = sound.createOscillator()
    tone.connect(sound.destination)
    // All tones are planned ahead on the audio clock: a count of 3 starts them 0, 1 and 2 seconds
    // from now, and each lasts 0.2 seconds.
    tone.start(sound.currentTime + second)
    tone.stop(sound.currentTime + second + TONE)
    tone.onended = () => {
      if (second === count - 1) sound.close().catch(reportError)
    }
  }
}
