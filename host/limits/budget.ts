/** What a peer may use up at once. It grows again as time goes by. */
export class Budget {
  private left: number
  private counted = performance.now()

  constructor(
    private readonly most: number,
    private readonly perSecond: number,
  ) {
    this.left = most
  }

  /** False when the peer has used up more than it had. */
  take(amount: number): boolean {
    const now = performance.now()
    this.left = Math.min(this.most, this.left + ((now - this.counted) / 1000) * this.perSecond) - amount
    this.counted = now
    return this.left >= 0
  }
}
