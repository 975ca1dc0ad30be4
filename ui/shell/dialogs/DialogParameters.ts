import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import type { CachedFTBModpackVersion } from '#shared/market/ftb'
import type { SideBarGroup } from '../instances/SideBarGroup.ts'

export type InstanceSource =
  | { format: 'modpack'; path: string; icon?: string }
  | { format: 'ftb'; manifest: CachedFTBModpackVersion }
  /** Instance that a friend shares. `connection` is the id of the connection to the friend. */
  | { format: 'peer'; connection: string }

/** Change of an instance's files: new versions of some mods, or another version of its modpack. */
export type InstanceChange = { instancePath: string } & (
  | { type: 'updates'; oldFiles: InstanceFile[]; files: InstanceFile[]; id: string }
  | { type: 'ftb'; newManifest: CachedFTBModpackVersion; upstream: InstanceUpstream }
  /** `modpack` is the path of the modpack file. */
  | { type: 'upstream'; modpack: string; upstream: InstanceUpstream }
)

/**
 * The parameter of each dialog, by the dialog's name. It is sent to other windows as JSON. `undefined` means that the dialog has
 * no parameter, or that its parameter is optional.
 */
export interface DialogParameters {
  // Dialogs of the whole window
  task: undefined
  feedback: undefined
  'update-startup': undefined
  /** What the new instance is created from. Without it, the user creates one from scratch. */
  'add-instance-dialog': InstanceSource | undefined
  'delete-instance': { name: string; path: string }
  /** Id of the connection to the friend whose instance is downloaded. Without it, the user shares the selected instance. */
  'share-instance': string | undefined
  'launch-blocked': undefined
  InstanceInstallSkipDialog: undefined
  'migrate-wizard': undefined
  'modrinth-login': undefined
  /** URL of a link in an untrusted text, which is opened if the user agrees. */
  'open-link': string
  // Dialogs about one instance, whose path is the parameter
  export: string
  'export-server': string
  'launch-server': string

  // Dialogs of the side bar
  'folder-setting': SideBarGroup

  // Dialogs of the home page
  /** Without a parameter, the dialog shows the progress of a launch. */
  'launch-status': { isKill: true } | { javaIssue: 'invalid' | 'incompatible' } | undefined
  log: undefined
  /** Path of an instance whose version is no longer installed. */
  'choose-version': string
  'instance-install': InstanceChange
  'multi-instance-launch': undefined
  /** Id of the Modrinth project that is added to the new collection. */
  collection: string | undefined
  /** Path of a dropped file that may be a modpack. */
  HomeDropModpackDialog: string

  // Dialogs of other pages
  migration: undefined
  'mod-incompatible': undefined
  'mod-duplicated': undefined
  /** Id of the connection to a friend that the user has begun to set up, to go on with it. */
  'peer-initiate': string | undefined
  'peer-receive': string | undefined
}

export type DialogName = keyof DialogParameters
