import { TagType } from './TagType.ts'

export class ServerInfo {
  /** The server's icon: a PNG picture in Base64. */
  @TagType(TagType.String) icon = ''
  @TagType(TagType.String) ip = ''
  @TagType(TagType.String) name = ''
  /** Whether the user accepts the server's resource pack: 1 or 0. */
  @TagType(TagType.Byte) acceptTextures = 0
}

/** The content of the game's `servers.dat`: the user's list of multiplayer servers. */
export class ServersData {
  @TagType([ServerInfo]) servers: ServerInfo[] = []
}
