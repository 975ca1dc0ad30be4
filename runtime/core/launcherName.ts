/** Name of the launcher's data folder and of its URL scheme. */
export const LAUNCHER_NAME = 'tarq'
