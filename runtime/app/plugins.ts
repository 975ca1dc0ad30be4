import { pluginUserTokenStorage } from '../accounts/pluginUserTokenStorage.ts'
import { pluginYggdrasilApi } from '../accounts/yggdrasil/pluginYggdrasilApi.ts'
import { pluginClientToken } from '../base/pluginClientToken.ts'
import { pluginUncaughtError } from '../errors/pluginUncaughtError.ts'
import { pluginFlights } from '../flights/pluginFlights.ts'
import { pluginUserPlaytime } from '../instances/pluginUserPlaytime.ts'
import { pluginEncodingWorker } from '../launch/output/pluginEncodingWorker.ts'
import { pluginLaunchPrecheck } from '../launch/pluginLaunchPrecheck.ts'
import { pluginResourcePackLink } from '../launch/pluginResourcePackLink.ts'
import { pluginDirectLaunch } from '../launch/shortcuts/pluginDirectLaunch.ts'
import { pluginLogConsumer } from '../logs/pluginLogConsumer.ts'
import { pluginIconProtocol } from '../media/pluginIconProtocol.ts'
import { pluginImageStorage } from '../media/pluginImageStorage.ts'
import { pluginMediaProtocol } from '../media/pluginMediaProtocol.ts'
import { pluginApiFallback } from '../network/pluginApiFallback.ts'
import { pluginCommonProtocol } from '../network/pluginCommonProtocol.ts'
import { pluginGFW } from '../network/pluginGFW.ts'
import { pluginHttpClientLogger } from '../network/pluginHttpClientLogger.ts'
import { pluginNetworkInterface } from '../network/pluginNetworkInterface.ts'
import { pluginResourceWorker } from '../resources/pluginResourceWorker.ts'
import { pluginFirstServices } from '../services/pluginFirstServices.ts'
import { pluginServicesHandler } from '../services/pluginServicesHandler.ts'
import { pluginSettings } from '../settings/pluginSettings.ts'
import { pluginSetup } from '../setup/pluginSetup.ts'
import { pluginTasks } from '../tasks/pluginTasks.ts'
import type { LauncherAppPlugin } from './LauncherApp.ts'
import { definedServices } from './services.ts'

/**
 * Every feature of the main process, in the order in which it is added. The order decides which handler of an address
 * comes first, and which launch hook runs first. A name in a comment keeps the place of a feature that is to come.
 */
export const definedPlugins: LauncherAppPlugin[] = [
  pluginDirectLaunch,
  // pluginAutoUpdate
  // pluginPowerMonitor
  pluginIconProtocol,
  pluginApiFallback,
  pluginResourceWorker,
  pluginEncodingWorker,
  pluginSetup,
  pluginLaunchPrecheck,
  // pluginNvdiaGPULinux
  pluginUncaughtError,
  // pluginNativeReplacer
  // elyByPlugin
  // pluginMarketProvider
  pluginYggdrasilApi,
  pluginMediaProtocol,
  pluginResourcePackLink,
  pluginUserPlaytime,
  // pluginYggdrasilHandler
  // pluginMcbbsModpackHandler
  // pluginCurseforgeModpackHandler
  // pluginModrinthModpackHandler
  // pluginMmcModpackHandler
  pluginClientToken,
  pluginServicesHandler(definedServices),
  pluginFirstServices,
  // pluginTelemetry
  pluginLogConsumer,
  pluginSettings,
  pluginGFW,
  pluginTasks,
  pluginImageStorage,
  pluginFlights,
  pluginNetworkInterface,
  // pluginOfficialUserApi
  // pluginOffineUser
  pluginHttpClientLogger,
  pluginUserTokenStorage,
  // pluginModrinthAccess
  pluginCommonProtocol,
]
