import { boolean, file, list, mapOf, number, record, text, textOf } from './parts.ts'

const texture = record({ url: text() }, { metadata: { ...record({}, { model: textOf(['slim', 'steve']) }), additionalProperties: {} } })

const activity = textOf(['ACTIVE', 'INACTIVE'])

const gameProfile = record(
  { id: text(), name: text(), textures: record({ SKIN: texture }, { CAPE: texture, ELYTRA: texture }) },
  {
    uploadable: list(textOf(['cape', 'skin'])),
    skins: list(record({ id: text(), state: activity, url: text(), variant: textOf(['CLASSIC', 'SLIM']) })),
    capes: list(record({ id: text(), state: activity, url: text(), alias: text() })),
    properties: mapOf(text()),
    userId: text(),
    createdAt: number(),
    legacyProfile: boolean(),
    suspended: boolean(),
    paid: boolean(),
    migrated: boolean(),
    legacy: boolean(),
  },
)

const user = record(
  {
    id: text(),
    username: text(),
    invalidated: boolean(),
    expiredAt: number(),
    profiles: mapOf(gameProfile),
    selectedProfile: text(),
  },
  {
    authority: text(),
    // The oldest files have this field in place of `authority`.
    authService: text(),
    avatar: text(),
  },
)

/** `user.json`: the accounts. Tokens are stored elsewhere, so the schema has no field for them. */
export const UserSchema = file({ users: mapOf(user, {}) }, { launcherAccounts: list(text()) })
