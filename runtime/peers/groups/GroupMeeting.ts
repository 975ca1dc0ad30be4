import type { PeerConnector } from '#shared/services/PeerService'
import { readToken } from '../links/tokens.ts'

/** What a meeting needs of the connections. */
export interface MeetingPlace extends Pick<PeerConnector, 'initiate' | 'setRemoteDescription' | 'drop'> {
  /** Whether somebody can still be added. */
  hasRoom(): boolean
  isConnectedTo(remoteId: string): boolean
  /** What the other side of a connection must enter, once it is complete. */
  getToken(id: string): Promise<string> | undefined
}

/** Connects this launcher to the members of its group, once to each. */
export class GroupMeeting {
  /** The connections that this side has begun, by the member whose answer each waits for. */
  private readonly begun = new Map<string, Promise<string>>()

  /** @param id stands for this launcher */
  constructor(
    readonly id: string,
    private readonly place: MeetingPlace,
  ) {}

  /** Begins a connection to a member, and gives its token; nothing when there is one already. */
  async createOffer(member: string): Promise<string | undefined> {
    if (this.place.isConnectedTo(member) || !this.place.hasRoom()) return undefined
    // A member who asks again has lost the first one.
    await this.forget(member)
    const id = this.place.initiate()
    this.begun.set(member, id)
    return this.place.getToken(await id)
  }

  /** Takes a member's token, and gives the one that answers it, if it asks for one. */
  async acceptToken(member: string, description: string): Promise<string | undefined> {
    const { type } = readToken(description)
    if (type === 'answer') {
      await this.place.setRemoteDescription({ type, description })
      this.begun.delete(member)
      return undefined
    }
    if (this.place.isConnectedTo(member) || !this.place.hasRoom()) return undefined
    // When two come at the same moment, both begin. They have to agree on one of the two connections.
    if (this.begun.has(member) && this.id < member) return undefined
    await this.forget(member)
    return this.place.getToken(await this.place.setRemoteDescription({ type, description }))
  }

  /** Drops what nobody has answered. */
  async forgetAll() {
    for (const member of [...this.begun.keys()]) await this.forget(member)
  }

  private async forget(member: string) {
    const id = this.begun.get(member)
    this.begun.delete(member)
    if (id) await this.place.drop(await id)
  }
}
