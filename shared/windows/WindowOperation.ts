/** Operations on a page's own window, by the number that is sent to the main process. */
export enum WindowOperation {
  Minimize = 0,
  Maximize = 1,
  Hide = 2,
  Show = 3,
  Close = 4,
}
