import type { PeerConnector } from '#shared/services/PeerService'
import type { Friend } from '../Friend.ts'
import { readToken } from '../links/tokens.ts'

/** What a meeting needs of the connections. */
export interface MeetingPlace extends Pick<PeerConnector, 'initiate' | 'setRemoteDescription'> {
  /** Whether somebody can still be added. Whoever has left gives way. */
  makeRoom(): boolean
  /** Gives all that have not ended. */
  listConnections(): string[]
  /** Gives the one to a launcher that has said who it is. */
  findConnection(remoteId: string): string | undefined
  getFriend(id: string): Pick<Friend, 'seek' | 'learn' | 'token' | 'waitsForAnswer'> | undefined
  /** Drops a connection, unless the two sides have met. Tells whether it did. */
  giveUp(id: string): boolean
}

/** A member who says more in the seconds that an answer can take is not heard. */
const MAX_TURNS = 4

/** Connects this launcher to the members of its group, once to each. */
export class GroupMeeting {
  /** The latest connection to each member. */
  private readonly latest = new Map<string, string>()
  /** What goes on with each member, and how much of what they say is part of it. */
  private readonly turns = new Map<string, { end: Promise<unknown>; count: number }>()

  /** @param id stands for this launcher */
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

  /** The line to the others was away, and so may be the ways to friends. */
  seekAll() {
    for (const id of this.place.listConnections()) void this.place.getFriend(id)?.seek()
  }

  /**
   * Makes sure of the connection to a member who is there. Begins one if there is none, and gives its token.
   * @param connections those that the member has
   */
  meet(member: string, connections: string[]): Promise<string | undefined> {
    return this.getToken(member, async () => {
      const { place } = this
      const present = place.findConnection(member)
      // Worlds and downloads go on in one that both sides still have.
      if (present && ((await place.getFriend(present)?.seek()) || connections.includes(present))) {
        const isNew = !this.latest.has(member)
        this.latest.set(member, present)
        // Tells a friend from before the group that this launcher is in it, too.
        return isNew ? present : undefined
      }
      const latest = this.latest.get(member)
      // It is about to come about, or its token was lost.
      if (latest && connections.includes(latest) && place.listConnections().includes(latest)) return latest
      return this.makeRoom() ? this.replace(member, await place.initiate()) : undefined
    })
  }

  /** Takes a member's token, and gives the one that answers it, if it asks for one. */
  acceptToken(member: string, token: string): Promise<string | undefined> {
    return this.getToken(member, async () => {
      const { place } = this
      const { type, id, description } = readToken(token)
      const present = place.findConnection(member)
      if (present === id) {
        this.latest.set(member, id)
        return place.getFriend(id)?.learn(description)
      }
      // Anybody in the group can answer in anybody's name, so a second answer corrects nothing.
      if (type === 'answer') return void (place.getFriend(id)?.waitsForAnswer && (await place.setRemoteDescription({ type, description: token })))
      // When two come at the same moment, both begin. They have to agree on one of the two connections.
      if (this.id < member && place.getFriend(this.latest.get(member) ?? '')?.waitsForAnswer) return undefined
      if ((present && (await place.getFriend(present)?.seek())) || !this.makeRoom()) return undefined
      return this.replace(member, await place.setRemoteDescription({ type, description: token }))
    })
  }

  /** Drops all that has not come about. */
  forgetAll() {
    for (const id of this.latest.values()) this.place.giveUp(id)
    this.latest.clear()
  }

  /** @param choose finds the connection whose token the member needs */
  private async getToken(member: string, choose: () => Promise<string | void>) {
    const turns = this.turns.get(member) ?? { end: Promise.resolve(), count: 0 }
    if (turns.count >= MAX_TURNS) return undefined
    this.turns.set(member, turns)
    turns.count++
    // The messages of both may cross, and each is to find what came of the one before.
    const turn = turns.end.then(choose)
    turns.end = turn.catch(() => {})
    const id = await turn.finally(() => --turns.count || this.turns.delete(member))
    const token = id && (await this.place.getFriend(id)?.token)
    // Meanwhile, the member may have begun another one.
    return token && this.latest.get(member) === id ? token : undefined
  }

  /** Anybody in the group can invent members. So those who never came give way, the first ones first. */
  private makeRoom(): boolean {
    for (const [member, id] of this.latest) {
      if (this.place.makeRoom()) return true
      if (this.place.giveUp(id)) this.latest.delete(member)
    }
    return this.place.makeRoom()
  }

  /** The connection before is one that the member has lost. */
  private replace(member: string, id: string) {
    const previous = this.latest.get(member)
    this.latest.delete(member)
    this.latest.set(member, id)
    if (previous && previous !== id) this.place.giveUp(previous)
    return id
  }
}
