export enum TaskState {
  Idle = 0,
  Running = 1,
  Cancelled = 2,
  Paused = 3,
  Succeed = 4,
  Failed = 5,
}
