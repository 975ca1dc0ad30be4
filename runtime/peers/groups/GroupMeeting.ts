import type { PeerConnector } from '#shared/services/PeerService'
import type { Friend } from '../Friend.ts'
import { readToken } from '../links/tokens.ts'

/** The connections to friends, as far as `GroupMeeting` needs them. */
export interface MeetingPlace extends Pick<PeerConnector, 'initiate' | 'setRemoteDescription'> {
  /** Whether one more connection is allowed. If the list is full, a connection that has ended is removed first. */
  makeRoom(): boolean
  /** Ids of the connections that have not ended. */
  listConnections(): string[]
  /** Returns the id of the connection to another launcher. */
  findConnection(remoteId: string): string | undefined
  getFriend(id: string): Pick<Friend, 'seek' | 'learn' | 'token' | 'waitsForAnswer'> | undefined
  /** Drops a connection to a friend if it was never established. Returns whether it did. */
  giveUp(id: string): boolean
}

/** Maximum number of one member's messages that are handled or wait at a time. Others are ignored. */
const MAX_TURNS = 4

/** Connects this launcher to all players of its group, with one connection to each. */
export class GroupMeeting {
  /** Id of the latest connection to each member, by the member's id. */
  private readonly latest = new Map<string, string>()
  /** Messages of each member that are being handled: when the last one is done, and how many there are. */
  private readonly turns = new Map<string, { end: Promise<unknown>; count: number }>()

  /** @param id id of this launcher */
  constructor(
    readonly id: string,
    private readonly place: MeetingPlace,
  ) {}

  knows(member: string) {
    return this.latest.has(member)
  }

  listConnections() {
    return this.place.listConnections()
  }

  /** Checks the connections to all friends. After a time without the group service, these may be broken, too. */
  seekAll() {
    for (const id of this.place.listConnections()) void this.place.getFriend(id)?.seek()
  }

  /**
   * Checks the connection to a member of the group. If there is none, it starts one, and returns the token that the member needs.
   * @param connections ids of the connections that the member has
   */
  meet(member: string, connections: string[]): Promise<string | undefined> {
    return this.getToken(member, async () => {
      const { place } = this
      const present = place.findConnection(member)
      // A connection that both sides still have is kept: worlds and downloads use it.
      if (present && ((await place.getFriend(present)?.seek()) || connections.includes(present))) {
        const isNew = !this.latest.has(member)
        this.latest.set(member, present)
        // The token tells a friend who was connected before that this launcher is in the group, too.
        return isNew ? present : undefined
      }
      const latest = this.latest.get(member)
      // The connection is still being set up, or its token was lost.
      if (latest && connections.includes(latest) && place.listConnections().includes(latest)) return latest
      return this.makeRoom() ? this.replace(member, await place.initiate()) : undefined
    })
  }

  /** Handles the token that a member of the group has sent to connect. Returns the answer if the token is an offer. */
  acceptToken(member: string, token: string): Promise<string | undefined> {
    return this.getToken(member, async () => {
      const { place } = this
      const { type, id, description } = readToken(token)
      const present = place.findConnection(member)
      if (present === id) {
        this.latest.set(member, id)
        return place.getFriend(id)?.learn(description)
      }
      // Any member can send an answer in another's name, so only the first one counts.
      if (type === 'answer') return void (place.getFriend(id)?.waitsForAnswer && (await place.setRemoteDescription({ type, description: token })))
      // If both launchers make an offer at the same time, that of the smaller id counts.
      if (this.id < member && place.getFriend(this.latest.get(member) ?? '')?.waitsForAnswer) return undefined
      if ((present && (await place.getFriend(present)?.seek())) || !this.makeRoom()) return undefined
      return this.replace(member, await place.setRemoteDescription({ type, description: token }))
    })
  }

  /** Drops all connections to members of the group that were never established. */
  forgetAll() {
    for (const id of this.latest.values()) this.place.giveUp(id)
    this.latest.clear()
  }

  /**
   * Returns the token that a member of the group needs to connect.
   * @param choose returns the id of the connection
   */
  private async getToken(member: string, choose: () => Promise<string | void>) {
    const turns = this.turns.get(member) ?? { end: Promise.resolve(), count: 0 }
    if (turns.count >= MAX_TURNS) return undefined
    this.turns.set(member, turns)
    turns.count++
    // Messages of both launchers can cross, so they are handled one after another.
    const turn = turns.end.then(choose)
    turns.end = turn.catch(() => {})
    const id = await turn.finally(() => --turns.count || this.turns.delete(member))
    const token = id && (await this.place.getFriend(id)?.token)
    // The member may have started another connection meanwhile.
    return token && this.latest.get(member) === id ? token : undefined
  }

  /** Makes room for a connection by dropping the oldest that were never established: members can invent others. */
  private makeRoom(): boolean {
    for (const [member, id] of this.latest) {
      if (this.place.makeRoom()) return true
      if (this.place.giveUp(id)) this.latest.delete(member)
    }
    return this.place.makeRoom()
  }

  /** Drops the previous connection to a member of the group, who no longer has it. */
  private replace(member: string, id: string) {
    const previous = this.latest.get(member)
    this.latest.delete(member)
    this.latest.set(member, id)
    if (previous && previous !== id) this.place.giveUp(previous)
    return id
  }
}
