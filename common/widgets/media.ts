import { told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export const mediaWidgets = {
  Video: {
    tag: 'video',
    // It ends by itself, also where an app only plays its sound.
    tellsHidden: true,
    reports: { playing: 'state', seekTime: 'state', volume: 'state', muted: 'state' },
    properties: {
      src: { own: 'text' },
      poster: { own: 'text' },
      controls: { own: 'flag' },
      autoplay: { own: 'flag' },
      loop: { own: 'flag' },
      playing: { own: 'flag' },
      /** The place in the film, in seconds. */
      seekTime: { own: 'number' },
      /** From 0 to 1. */
      volume: { own: 'number' },
      muted: { own: 'flag' },
    },
    events: {
      onPlayingChange: told<object>(),
      onSeek: told<{ seekTime: number }>(),
      onVolumeChange: told<object>(),
    },
  },
} as const satisfies WidgetRows
