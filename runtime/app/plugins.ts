import { pluginYggdrasilHandler } from '../accounts/localServer/pluginYggdrasilHandler.ts'
import { pluginOfficialUserApi } from '../accounts/microsoft/pluginOfficialUserApi.ts'
import { pluginModrinthAccess } from '../accounts/modrinth/pluginModrinthAccess.ts'
import { pluginUserTokenStorage } from '../accounts/pluginUserTokenStorage.ts'
import { pluginYggdrasilApi } from '../accounts/yggdrasil/pluginYggdrasilApi.ts'
import { pluginUncaughtError } from '../core/errors/pluginUncaughtError.ts'
import type { LauncherAppPlugin } from '../core/LauncherApp.ts'
import { pluginLogConsumer } from '../core/logs/pluginLogConsumer.ts'
import { pluginIconProtocol } from '../core/media/pluginIconProtocol.ts'
import { pluginImageStorage } from '../core/media/pluginImageStorage.ts'
import { pluginMediaProtocol } from '../core/media/pluginMediaProtocol.ts'
import { pluginFirstServices } from '../core/services/pluginFirstServices.ts'
import { pluginServicesHandler } from '../core/services/pluginServicesHandler.ts'
import { pluginTasks } from '../core/tasks/pluginTasks.ts'
import { pluginUnfinishedWork } from '../core/tasks/pluginUnfinishedWork.ts'
import { pluginOptifineList } from '../game/install/optifine/pluginOptifineList.ts'
import { elyByPlugin } from '../game/launch/elyby/elyByPlugin.ts'
import { pluginEncodingWorker } from '../game/launch/output/pluginEncodingWorker.ts'
import { pluginLaunchPrecheck } from '../game/launch/pluginLaunchPrecheck.ts'
import { pluginResourcePackLink } from '../game/launch/pluginResourcePackLink.ts'
import { pluginDirectLaunch } from '../game/launch/shortcuts/pluginDirectLaunch.ts'
import { pluginNativeReplacer } from '../game/natives/pluginNativeReplacer.ts'
import { pluginInstancePictures } from '../instances/pluginInstancePictures.ts'
import { pluginSharedServers } from '../instances/pluginSharedServers.ts'
import { pluginUserPlaytime } from '../instances/pluginUserPlaytime.ts'
import { pluginMarketProvider } from '../market/pluginMarketProvider.ts'
import { pluginMarketRelay } from '../market/pluginMarketRelay.ts'
import { pluginCurseforgeModpackHandler } from '../modpacks/formats/pluginCurseforgeModpackHandler.ts'
import { pluginMcbbsModpackHandler } from '../modpacks/formats/pluginMcbbsModpackHandler.ts'
import { pluginMmcModpackHandler } from '../modpacks/formats/pluginMmcModpackHandler.ts'
import { pluginModrinthModpackHandler } from '../modpacks/formats/pluginModrinthModpackHandler.ts'
import { pluginCommonProtocol } from '../network/pluginCommonProtocol.ts'
import { pluginGFW } from '../network/pluginGFW.ts'
import { pluginHttpClientLogger } from '../network/pluginHttpClientLogger.ts'
import { pluginNetworkInterface } from '../network/pluginNetworkInterface.ts'
import { pluginResourceWorker } from '../resources/pluginResourceWorker.ts'
import { pluginFlights } from './flights/pluginFlights.ts'
import { pluginNvdiaGPULinux } from './graphics/pluginNvdiaGPULinux.ts'
import { pluginPowerMonitor } from './graphics/pluginPowerMonitor.ts'
import { pluginClientToken } from './pluginClientToken.ts'
import { definedServices } from './services.ts'
import { pluginDamagedFiles } from './settings/pluginDamagedFiles.ts'
import { pluginMissingKeyring } from './settings/pluginMissingKeyring.ts'
import { pluginSettings } from './settings/pluginSettings.ts'
import { pluginFullDisk } from './setup/pluginFullDisk.ts'
import { pluginSetup } from './setup/pluginSetup.ts'
import { pluginTelemetry } from './telemetry/pluginTelemetry.ts'
import { pluginAutoUpdate } from './update/pluginAutoUpdate.ts'

/** Plugins of the main process. Their order decides which handler of a URL and which launch middleware comes first. */
export const definedPlugins: LauncherAppPlugin[] = [
  pluginDirectLaunch,
  pluginAutoUpdate,
  pluginPowerMonitor,
  pluginIconProtocol,
  pluginOptifineList,
  pluginResourceWorker,
  pluginEncodingWorker,
  pluginSetup,
  pluginFullDisk,
  pluginLaunchPrecheck,
  pluginNvdiaGPULinux,
  pluginUncaughtError,
  pluginNativeReplacer,
  elyByPlugin,
  pluginMarketRelay,
  pluginMarketProvider,
  pluginYggdrasilApi,
  pluginMediaProtocol,
  pluginInstancePictures,
  pluginResourcePackLink,
  pluginSharedServers,
  pluginUserPlaytime,
  pluginYggdrasilHandler,
  pluginMcbbsModpackHandler,
  pluginCurseforgeModpackHandler,
  pluginModrinthModpackHandler,
  pluginMmcModpackHandler,
  pluginClientToken,
  pluginServicesHandler(definedServices),
  pluginFirstServices,
  pluginTelemetry,
  pluginLogConsumer,
  pluginDamagedFiles,
  pluginMissingKeyring,
  pluginSettings,
  pluginGFW,
  pluginTasks,
  pluginUnfinishedWork,
  pluginImageStorage,
  pluginFlights,
  pluginNetworkInterface,
  pluginOfficialUserApi,
  pluginHttpClientLogger,
  pluginUserTokenStorage,
  pluginModrinthAccess,
  pluginCommonProtocol,
]
