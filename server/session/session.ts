import type { Application } from '../application'

export class Session {
  constructor(
    readonly application: Application,
    readonly id: string,
  ) {}
}
