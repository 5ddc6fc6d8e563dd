// The other end of device calls: a native shell, in the frame around this page, or an emulator in the page.

import type { ClientEvent } from '../../../common/protocol'

/** A message of a shell: an answer or event for the session, or a command for the renderer. */
export interface ShellMessage extends ClientEvent {
  client?: boolean
  cnt?: unknown
}

export interface Shell {
  post(message: unknown): void
}

/**
 * A native shell in another window. Any site could hold this page in a frame, so only known origins are listened to and
 * get messages.
 */
export class WindowShell implements Shell {
  private readonly origins: readonly string[]

  constructor(
    private readonly frame: Window,
    origins: readonly string[],
  ) {
    // Some browsers tell the frame's origin. Then no messages are posted to others, which the browser would refuse one
    // by one.
    const origin = frame === window ? location.origin : parentOrigin()
    this.origins = origin === undefined ? origins : origins.filter((allowed) => allowed === origin)
  }

  /** False when a page of another site holds this one. */
  isAllowed(): boolean {
    return this.origins.length > 0
  }

  post(message: unknown): void {
    for (const origin of this.origins) this.frame.postMessage(message, origin)
  }

  sent({ source, origin, data }: MessageEvent<unknown>): boolean {
    const isShell = typeof data === 'object' && data !== null && (data as ClientEvent).source === 'shell'
    return isShell && source === this.frame && this.origins.includes(origin)
  }
}

/** The origin of the page around this one, where the browser tells it. */
function parentOrigin(): string | undefined {
  const { ancestorOrigins } = location as Location & { ancestorOrigins?: DOMStringList }
  return ancestorOrigins?.[0]
}
