// Counts what the app itself stores of a list. Each record that it adds, changes or deletes may move the others in the
// database by one place, so a page that is read afterwards has to look further around.

export class OwnChanges {
  /** How many records the app has ever begun to store, and with how many of them it is done. */
  begun = 0
  done = 0

  /** The app begins to store a record. Nobody can tell whether a page that is read meanwhile has it. Gives what ends that. */
  begin(): () => void {
    this.begun++
    return () => {
      this.done++
    }
  }
}
