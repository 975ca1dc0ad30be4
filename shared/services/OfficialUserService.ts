import type { UserProfile } from '../accounts/UserProfile.ts'

export interface NameChangeInformation {
  changedAt?: string
  createdAt?: string
  nameChangeAllowed: boolean
}

export interface SecurityChallenge {
  answer: { id: number }
  question: { id: number; question: string }
}

export interface SecurityAnswer {
  id: number
  answer: string
}

/** Changes the name and cape of a Microsoft account. All methods fail if the user has to sign in again. */
export interface OfficialUserServiceMethods {
  setName(user: UserProfile, name: string): Promise<void>
  getNameChangeInformation(user: UserProfile): Promise<NameChangeInformation>
  /**
   * Checks whether a player's name is free.
   * @returns a status, such as "AVAILABLE" or "DUPLICATE"
   */
  checkNameAvailability(user: UserProfile, name: string): Promise<string>
  hideCape(user: UserProfile): Promise<void>
  showCape(user: UserProfile, capeId: string): Promise<void>
  /** Whether the old Mojang service trusts this machine, so that no security questions are needed. */
  verifySecurityLocation(user: UserProfile): Promise<boolean>
  getSecurityChallenges(user: UserProfile): Promise<SecurityChallenge[]>
  submitSecurityChallenges(user: UserProfile, answers: SecurityAnswer[]): Promise<void>
}
