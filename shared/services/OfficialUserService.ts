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

/** What the game's makers let the owner of a Microsoft account do. Fails when the account has to sign in again. */
export interface OfficialUserServiceMethods {
  setName(user: UserProfile, name: string): Promise<void>
  getNameChangeInformation(user: UserProfile): Promise<NameChangeInformation>
  /** @returns such as "AVAILABLE" or "DUPLICATE" */
  checkNameAvailability(user: UserProfile, name: string): Promise<string>
  hideCape(user: UserProfile): Promise<void>
  showCape(user: UserProfile, capeId: string): Promise<void>
  /** Whether the earlier account service knows this machine, so that it asks no security questions. */
  verifySecurityLocation(user: UserProfile): Promise<boolean>
  getSecurityChallenges(user: UserProfile): Promise<SecurityChallenge[]>
  submitSecurityChallenges(user: UserProfile, answers: SecurityAnswer[]): Promise<void>
}
