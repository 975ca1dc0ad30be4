import { GameOptionsState } from './GameOptionsState.ts'
import { InstanceInstallStatus } from './InstanceInstallStatus.ts'
import { InstanceModsGroupState } from './InstanceModsGroupState.ts'
import { InstanceState } from './InstanceState.ts'
import { JavaState } from './JavaState.ts'
import { LocalVersions } from './LocalVersions.ts'
import { ModpackState } from './ModpackState.ts'
import { PeerState } from './PeerState.ts'
import { ResourceState } from './ResourceState.ts'
import { Saves } from './Saves.ts'
import { Settings } from './Settings.ts'
import type { StateClass } from './StateClass.ts'
import { UserState } from './UserState.ts'

/** All states of which windows can have copies. */
export const AllStates: readonly StateClass[] = [
  Settings,
  InstanceState,
  ResourceState,
  ModpackState,
  GameOptionsState,
  Saves,
  JavaState,
  UserState,
  LocalVersions,
  PeerState,
  InstanceInstallStatus,
  InstanceModsGroupState,
]
