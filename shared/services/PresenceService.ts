/** Shows the user's activity in the launcher on Discord, if the user allows it. */
export interface PresenceServiceMethods {
  /** @param activity a short text in the user's language */
  setActivity(activity: string): Promise<void>
}
