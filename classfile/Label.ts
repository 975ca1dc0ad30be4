/** A position in a method's code. Equal positions have the same label. */
export class Label {
  /** Flag of a label that only debug information needs. */
  static readonly DEBUG = 1
  static readonly RESOLVED = 2

  status = 0
  /** Number of the source line that starts here; 0 for none. */
  line = 0
  /** Only while the method is read: holds another source line that starts at the same position. */
  next?: Label

  /** Always throws: labels only have offsets when code is written. */
  getOffset(): number {
    throw new Error('Label offset position has not been resolved yet')
  }
}
