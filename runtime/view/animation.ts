// An animation as a record that apps can fill, for those that don't write it down in a design.

import type { StateMap } from '../../common/animations'

export class AnimationSegment {
  /** The states at the start and at the end. */
  from: StateMap = {}
  to: StateMap = {}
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
