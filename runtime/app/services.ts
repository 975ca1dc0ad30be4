import { OfficialUserService } from '../accounts/microsoft/OfficialUserService.ts'
import { UserService } from '../accounts/UserService.ts'
import type { Class } from '../core/registry/ObjectFactory.ts'
import type { AbstractService } from '../core/services/AbstractService.ts'
import { DiagnoseService } from '../game/diagnose/DiagnoseService.ts'
import { InstallService } from '../game/install/InstallService.ts'
import { JavaService } from '../game/java/JavaService.ts'
import { AuthlibInjectorService } from '../game/launch/AuthlibInjectorService.ts'
import { ElyByService } from '../game/launch/elyby/ElyByService.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { VersionMetadataService } from '../game/versions/VersionMetadataService.ts'
import { VersionService } from '../game/versions/VersionService.ts'
import { InstanceModsGroupService } from '../instances/content/InstanceModsGroupService.ts'
import { InstanceModsService } from '../instances/content/InstanceModsService.ts'
import { InstanceResourcePackService } from '../instances/content/InstanceResourcePackService.ts'
import { InstanceShaderPacksService } from '../instances/content/InstanceShaderPacksService.ts'
import { InstanceInstallService } from '../instances/install/InstanceInstallService.ts'
import { InstanceLogService } from '../instances/InstanceLogService.ts'
import { InstanceOptionsService } from '../instances/InstanceOptionsService.ts'
import { InstanceScreenshotService } from '../instances/InstanceScreenshotService.ts'
import { InstanceServerInfoService } from '../instances/InstanceServerInfoService.ts'
import { InstanceService } from '../instances/InstanceService.ts'
import { ResourcePackPreviewService } from '../instances/ResourcePackPreviewService.ts'
import { InstanceSavesService } from '../instances/saves/InstanceSavesService.ts'
import { ServerStatusService } from '../instances/ServerStatusService.ts'
import { ProjectMappingService } from '../market/names/ProjectMappingService.ts'
import { InstanceManifestService } from '../modpacks/export/InstanceManifestService.ts'
import { InstanceIOService } from '../modpacks/InstanceIOService.ts'
import { ModpackService } from '../modpacks/ModpackService.ts'
import { PeerService } from '../peers/PeerService.ts'
import { ModMetadataService } from '../resources/knownMods/ModMetadataService.ts'
import { ThemeService } from '../windows/themes/ThemeService.ts'
import { BaseService } from './BaseService.ts'
import { PresenceService } from './presence/PresenceService.ts'

/** Pages can only call these services. */
export const definedServices: Class<AbstractService>[] = [
  VersionMetadataService,
  BaseService,
  AuthlibInjectorService,
  InstallService,
  ProjectMappingService,
  InstanceIOService,
  InstanceLogService,
  ElyByService,
  InstanceModsService,
  InstanceModsGroupService,
  InstanceOptionsService,
  InstanceResourcePackService,
  InstanceSavesService,
  InstanceService,
  InstanceScreenshotService,
  InstanceShaderPacksService,
  PresenceService,
  DiagnoseService,
  JavaService,
  LaunchService,
  ModpackService,
  InstanceServerInfoService,
  ResourcePackPreviewService,
  InstanceManifestService,
  ServerStatusService,
  OfficialUserService,
  UserService,
  VersionService,
  InstanceInstallService,
  ModMetadataService,
  PeerService,
  ThemeService,
]
