// Who serves the device calls of this page: the native shell, in the frame around it, or an emulator in the page.

import type { ClientEvent } from '../../../common/protocol'

/** What a shell says: an answer or event for the session, or a command for the renderer itself. */
export interface ShellMessage extends ClientEvent {
  client?: boolean
  cnt?: unknown
}

export interface Shell {
  post(message: unknown): void
}

/** A native shell in another window. Any site could frame the page, so only known origins are listened and talked to. */
export class WindowShell implements Shell {
  private readonly origins: readonly string[]

  constructor(
    private readonly frame: Window,
    origins: readonly string[],
  ) {
    // A browser that tells the frame's origin spares the others' posts, which it would refuse one by one.
    const origin = frame === window ? location.origin : parentOrigin()
    this.origins = origin === undefined ? origins : origins.filter((allowed) => allowed === origin)
  }

  /** False when another site holds the page. */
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
