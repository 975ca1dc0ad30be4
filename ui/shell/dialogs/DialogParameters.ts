import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import type { CachedFTBModpackVersion } from '#shared/market/ftb'
import type { SideBarGroup } from '../instances/SideBarGroup.ts'

/** What a new instance can be made from. */
export type InstanceSource =
  | { format: 'modpack'; path: string; icon?: string }
  | { format: 'ftb'; manifest: CachedFTBModpackVersion }
  /** What another player shares. `connection` is the id of the connection to them. */
  | { format: 'peer'; connection: string }

/** A change of an instance's files: of some mods, or all that another version of its modpack brings. */
export type InstanceChange = { instancePath: string } & (
  | { type: 'updates'; oldFiles: InstanceFile[]; files: InstanceFile[]; id: string }
  | { type: 'ftb'; newManifest: CachedFTBModpackVersion; upstream: InstanceUpstream }
  /** `modpack` is the path of the modpack file. */
  | { type: 'upstream'; modpack: string; upstream: InstanceUpstream }
)

/**
 * Every dialog that is shown by its name, with what it takes to show it. Parameters travel to other windows as JSON.
 * `undefined` stands for a dialog that takes nothing, or can do without.
 */
export interface DialogParameters {
  // Of the whole window
  task: undefined
  feedback: undefined
  'update-startup': undefined
  /** Nothing to make it from scratch. */
  'add-instance-dialog': InstanceSource | undefined
  'delete-instance': { name: string; path: string }
  /** The id of the connection to the player whose shared instance is wanted, or nothing to share the selected one. */
  'share-instance': string | undefined
  'launch-blocked': undefined
  InstanceInstallSkipDialog: undefined
  'migrate-wizard': undefined
  'modrinth-login': undefined
  /** The address that a text of somebody else leads to. */
  'open-link': string
  // These get the path of the game that they are about
  export: string
  'export-server': string
  'launch-server': string

  // Of the side bar
  'folder-setting': SideBarGroup

  // Of the home page
  /** Nothing when a launch has just begun. */
  'launch-status': { isKill: true } | { javaIssue: 'invalid' | 'incompatible' } | undefined
  log: undefined
  /** The path of the game that has lost its version. */
  'choose-version': string
  'instance-install': InstanceChange
  'multi-instance-launch': undefined
  /** The id of the project at Modrinth that the new collection begins with. */
  collection: string | undefined
  /** The path of the dropped file. */
  HomeDropModpackDialog: string

  // Of other pages
  migration: undefined
  'mod-incompatible': undefined
  'mod-duplicated': undefined
  /** The id of a connection that has begun. */
  'peer-initiate': string | undefined
  'peer-receive': string | undefined
}

export type DialogName = keyof DialogParameters
