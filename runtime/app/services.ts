import { AuthlibInjectorService } from '../accounts/AuthlibInjectorService.ts'
import { UserService } from '../accounts/UserService.ts'
import { BaseService } from '../base/BaseService.ts'
import { DiagnoseService } from '../diagnose/DiagnoseService.ts'
import { VersionMetadataService } from '../game/VersionMetadataService.ts'
import { VersionService } from '../game/VersionService.ts'
import { ResourcePackPreviewService } from '../gameData/resourcePacks/ResourcePackPreviewService.ts'
import { ServerStatusService } from '../gameData/servers/ServerStatusService.ts'
import { InstallService } from '../install/InstallService.ts'
import { InstanceLogService } from '../instances/InstanceLogService.ts'
import { InstanceOptionsService } from '../instances/InstanceOptionsService.ts'
import { InstanceScreenshotService } from '../instances/InstanceScreenshotService.ts'
import { InstanceService } from '../instances/InstanceService.ts'
import { JavaService } from '../java/JavaService.ts'
import { LaunchService } from '../launch/LaunchService.ts'
import type { Class } from '../registry/ObjectFactory.ts'
import type { AbstractService } from '../services/AbstractService.ts'
import { ThemeService } from '../themes/ThemeService.ts'

/** Every service that pages can call. One that is missing here cannot be called, even if it has a key. */
export const definedServices: Class<AbstractService>[] = [
  VersionMetadataService,
  BaseService,
  AuthlibInjectorService,
  // ImportService
  InstallService,
  // ProjectMappingService
  // InstanceIOService
  InstanceLogService,
  // ElyByService
  // InstanceModsService
  // InstanceModsGroupService
  InstanceOptionsService,
  // InstanceResourcePackService
  // InstanceSavesService
  InstanceService,
  InstanceScreenshotService,
  // InstanceShaderPacksService
  // PresenceService
  DiagnoseService,
  JavaService,
  LaunchService,
  // ModpackService
  // InstanceServerInfoService
  ResourcePackPreviewService,
  // InstanceManifestService
  ServerStatusService,
  // OfficialUserService
  UserService,
  VersionService,
  // InstanceInstallService
  // ModMetadataService
  // PeerService
  ThemeService,
]
