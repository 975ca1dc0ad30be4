/** Tells the user's friends at Discord what they do in the launcher, while the user lets it. */
export interface PresenceServiceMethods {
  /** @param activity a short text in the user's language */
  setActivity(activity: string): Promise<void>
}
