// Browsers limit the height of a node, and a million rows are higher. Such a list gets a lower node, whose scroll bar
// still leads from the first row to the last. Whatever moves the list by small steps moves it by exactly these steps;
// only a jump of the scroll bar goes as far as the whole list is higher.

/** Pixels. Up to here all browsers place nodes exactly. */
const HIGHEST = 8_000_000
/** A step of more pixels is a jump. The scroll bar of such a high list can't make smaller steps. */
const JUMP = 3000

export class ScrollScale {
  /** How far the part of the list that is seen lies below the same place of its node, in pixels. */
  shift = 0
  private top = 0
  /** How far the list can be scrolled, and how far its node can. */
  private whole = 0
  private real = 0

  /** Gives the height of the node. `whole`: the height of all rows. `visible`: of the part that is seen. */
  resize(whole: number, visible: number): number {
    const height = Math.min(whole, HIGHEST)
    this.whole = Math.max(whole - visible, 0)
    this.real = Math.max(height - visible, 0)
    // A row more or less leaves what is seen in its place.
    this.shift = Math.min(this.shift, this.whole - this.real)
    return height
  }

  /** The node has been scrolled. Gives the place in the list. */
  follow(top: number): number {
    const { top: old, real } = this
    this.top = top
    if (Math.abs(top - old) > JUMP) this.shift = this.shiftAt(top)
    // On the way to an end, the shift becomes what it must be there.
    else if (top > old && top > real - this.zone)
      this.approach(this.whole - real, (real - top) / (real - old))
    else if (top < old && top < this.zone) this.approach(0, top / old)
    return top + this.shift
  }

  /** Gives where the node must be scrolled to, so that the list is seen from this place. */
  find(place: number): number {
    const { whole, real, zone } = this
    const wanted = Math.min(Math.max(place, 0), whole)
    const near = wanted - this.shift
    if (Math.abs(near - this.top) <= JUMP && near >= 0 && near <= real) return near
    if (wanted <= zone) this.top = wanted
    else if (wanted >= whole - zone) this.top = wanted - (whole - real)
    else this.top = Math.round(zone + ((wanted - zone) * (real - 2 * zone)) / (whole - 2 * zone))
    this.shift = wanted - this.top
    return this.top
  }

  /** Near its ends a list moves like any other. */
  private get zone(): number {
    return this.real / 4
  }

  private shiftAt(top: number): number {
    const { whole, real, zone } = this
    const share = real === 0 ? 0 : (top - zone) / (real - 2 * zone)
    return Math.round((whole - real) * Math.min(Math.max(share, 0), 1))
  }

  private approach(end: number, remaining: number): void {
    this.shift = Math.round(end + (this.shift - end) * Math.min(Math.max(remaining, 0), 1))
  }
}
