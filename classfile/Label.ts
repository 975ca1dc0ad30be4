/** A position in a method's code. Two events that mean the same position hold the same label. */
export class Label {
  /** Made for debug information alone. */
  static readonly DEBUG = 1
  static readonly RESOLVED = 2

  status = 0
  /** The line of source code that starts here; 0 for none. */
  line = 0
  /** While the method is read: holds one more line that starts here. */
  next?: Label

  /** Only code that is written has offsets: for a label of the reader, this always fails. */
  getOffset(): number {
    throw new Error('Label offset position has not been resolved yet')
  }
}
