// An animation as a record that apps can fill, for those that don't write it down in a design.

export class AnimationSegment {
  /** The states at the start and at the end. */
  from: unknown = ''
  to: unknown = ''
  /** Milliseconds. */
  duration = 250
  delay = 0
  easing = 'linear'
}

export class Animation {
  name = ''
  repetitions = 1
  autoreset = false
  segments: AnimationSegment[] = []
}
