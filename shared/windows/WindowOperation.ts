/** What a page can ask of its own window, by the code that crosses the bridge. */
export enum WindowOperation {
  Minimize = 0,
  Maximize = 1,
  Hide = 2,
  Show = 3,
  Close = 4,
}
