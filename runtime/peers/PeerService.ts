import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { PeerServiceKey } from '#shared/services/keys'
import type { PeerPreferences, PeerServiceMethods, RemoteDescription } from '#shared/services/PeerService'
import { PeerState, type PeerUserInfo } from '#shared/state/PeerState'
import type { SharedState } from '#shared/state/StateClass'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { kClientToken } from '../core/registry/clientToken.ts'
import { Inject } from '../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey } from '../core/registry/keys.ts'
import { kPeerFacade } from '../core/registry/PeerFacade.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { InstanceService } from '../instances/InstanceService.ts'
import { followNetworkSettings } from '../network/followNetworkSettings.ts'
import type { NetworkSettings } from '../network/NetworkAgent.ts'
import { getSharedNow } from './files/getSharedNow.ts'
import { getPeerDownloadUrl } from './getPeerDownloadUrl.ts'
import type { PeerHostCalls, PeerProcessCalls, SharedInstance } from './processContract.ts'
import { ProcessLine } from './ProcessLine.ts'

const DEFAULT_FILE_PORT = 25566
/** Timeout in which the process says goodbye to friends and closes ports of the router, in ms. Then it is killed. */
const END_TIMEOUT = 3000

/** Runs the process that has the connections to other players. */
@ExposeServiceKey(PeerServiceKey)
export class PeerService extends AbstractService implements PeerServiceMethods {
  readonly state: SharedState<PeerState>
  private filePort = DEFAULT_FILE_PORT
  private process?: ChildProcess
  private line?: ProcessLine<PeerProcessCalls>
  // Sent to every new process, as it may replace one that has crashed.
  private player?: PeerUserInfo
  private preferences?: PeerPreferences
  private share?: SharedInstance
  private network?: NetworkSettings
  private lookAtNetwork?: ReturnType<typeof followNetworkSettings>

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(ServiceStateManager) states: ServiceStateManager,
    @Inject(InstanceService) instances: InstanceService,
  ) {
    super(app)
    this.state = states.registerStatic(new PeerState(), PeerServiceKey)
    app.registry.register(kPeerFacade, {
      queryGameProfile: (nameOrId) => this.state.connections.map(({ userInfo }) => userInfo).find(({ name, id }) => name === nameOrId || id === nameOrId),
      getHttpDownloadUrl: (url) => getPeerDownloadUrl(url, this.filePort),
      getSharedNow: (files) => getSharedNow(files, async (known) => this.line?.call('findChangedFiles', known)),
    })
    // Friends would otherwise still get the files of a deleted instance: the process with the connections has copies of them.
    instances.state.subscribe('instanceRemove', (instancePath) => {
      if (this.share?.manifest && this.share.instancePath === instancePath) this.shareInstance({ instancePath }).catch(this.error)
    })
    app.registryDisposer(() => this.#endProcess())
  }

  async getPeerState() {
    return this.state
  }

  async shareInstance(share: SharedInstance) {
    const { instancePath, manifest } = share
    // The launcher's windows do not need the manifest's list of files, which can be long.
    const { files: _, ...info } = manifest ?? ({} as InstanceManifest)
    this.app.controller.broadcast('peer-instance-shared', { instancePath, manifest: manifest && info })
    this.share = share
    await this.line?.call('shareInstance', share)
  }

  async getSharedManifest(id: string) {
    return this.line?.call('getSharedManifest', id)
  }

  async exposePort(port: number, protocol: number) {
    if (!Number.isInteger(port) || port < 1 || port > 65535) throw new RangeError(`${port} is no port. Ports are whole numbers from 1 to 65535.`)
    const { exposedPorts } = this.state
    if (!exposedPorts.some(([other]) => other === port)) await this.#setExposedPorts([...exposedPorts, [port, protocol]])
  }

  async unexposePort(port: number) {
    await this.#setExposedPorts(this.state.exposedPorts.filter(([other]) => other !== port))
  }

  async initiate() {
    return this.#getLine().call('initiate')
  }

  async setRemoteDescription(remote: RemoteDescription) {
    return this.#getLine().call('setRemoteDescription', remote)
  }

  async drop(id: string) {
    await this.#getLine().call('drop', id)
  }

  async refreshNat() {
    await this.#getLine().call('refreshNat')
  }

  async setUserInfo(info: PeerUserInfo) {
    this.player = info
    await this.#getLine().call('setUserInfo', info)
  }

  async joinGroup(id: string) {
    await this.#getLine().call('joinGroup', id)
  }

  async leaveGroup() {
    await this.#getLine().call('leaveGroup')
  }

  async setPreferences(preferences: PeerPreferences) {
    this.preferences = preferences
    return this.#getLine().call('setPreferences', preferences)
  }

  async #setExposedPorts(ports: PeerState['exposedPorts']) {
    this.state.exposedPortsSet(ports)
    await this.line?.call('setExposedPorts', ports)
  }

  /** Starts the process with the connections when it is first needed. */
  #getLine(): ProcessLine<PeerProcessCalls> {
    return this.line ?? this.#startProcess()
  }

  #startProcess(): ProcessLine<PeerProcessCalls> {
    const child = fork(join(import.meta.dirname, 'workers/peerProcess.js'), {
      serialization: 'advanced',
      // The process with the connections has many short-lived buffers. With less room for new objects, it needs half the memory.
      execArgv: [...process.execArgv, '--max-semi-space-size=2'],
      // The process with the connections has many threads, and on Linux it would keep most of the memory that they have freed.
      env: { ...process.env, MALLOC_ARENA_MAX: '1', MALLOC_MMAP_THRESHOLD_: '131072', MALLOC_TRIM_THRESHOLD_: '131072' },
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
      // If the launcher has no console, Windows would open one for the process. Node's types lack this option for `fork`.
      ...{ windowsHide: true },
    })
    const host: PeerHostCalls = {
      'multiplayer-init': () => this.#getStartRecord(),
      'multiplayer-port': (port) => void (this.filePort = port),
      getNetwork: () => this.#getNetwork(),
      'multiplayer-browser': (address) => this.app.controller.broadcast('multiplayer-browser', address),
      commit: (name, payload) => (this.state[name] as (payload: unknown) => void)(payload),
      lan: (port) => void this.emit('lan', port),
      log: (message) => this.log(message),
    }
    const line = new ProcessLine<PeerProcessCalls>(child, host)
    child.stderr!.on('data', (text) => this.warn(`${text}`.trimEnd()))
    child.on('error', (error) => this.error(error))
    child.on('exit', (code, signal) => {
      line.close('The connections to other players ended. Connect again.')
      if (line !== this.line) return
      this.process = this.line = undefined
      this.state.connectionClear()
      this.state.groupSet({ group: '', state: 'closed' })
      if (!this.app.disposed) this.error(new AnyError('PeerProcessError', `The process with the connections ended: ${signal ?? code}`))
    })
    this.process = child
    this.line = line
    if (this.preferences) void line.call('setPreferences', this.preferences).catch(this.error)
    if (this.player) void line.call('setUserInfo', this.player).catch(this.error)
    if (this.share) void line.call('shareInstance', this.share).catch(this.error)
    void line.call('setExposedPorts', this.state.exposedPorts).catch(this.error)
    return line
  }

  async #getStartRecord() {
    const { registry, appDataPath } = this.app
    const [getGamePath, token, folder] = await Promise.all([registry.get(kGameDataPath), registry.get(kClientToken), stat(appDataPath)])
    // Players copy the launcher's folder, with the token in it, to other machines. The inode tells these launchers apart.
    return { appDataPath, resourcePath: getGamePath(), sessionId: `${token} ${folder.ino}` }
  }

  async #getNetwork() {
    this.lookAtNetwork ??= followNetworkSettings(this.app, (settings) => (this.network = settings))
    await (
      await this.lookAtNetwork
    )()
    return this.network!
  }

  async #endProcess() {
    const { process } = this
    if (!process?.connected) return
    const ended = once(process, 'exit')
    process.disconnect()
    const timer = setTimeout(() => process.kill('SIGKILL'), END_TIMEOUT)
    await ended
    clearTimeout(timer)
  }
}
