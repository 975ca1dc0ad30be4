import type { ChildProcess, SpawnOptions } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { startProcess } from '#tests/driver/startProcess'

type HomeNumber = 11 | 12

/** TURN server of the virtual internet, in the format of the launcher's setting. */
export const RELAY = 'turn://player:password@9.0.0.1:3478?region=fr'

/** Folder into which `scripts/programs.mjs` unpacks programs that would run as services if they were installed. */
const PROGRAMS = join(import.meta.dirname, '../../../dist/programs/usr')
const listLibraries = () => (existsSync(PROGRAMS) ? readdirSync(join(PROGRAMS, 'lib')).map((folder) => join(PROGRAMS, 'lib', folder)) : [])
const environment = {
  PATH: `${PROGRAMS}/sbin:${PROGRAMS}/bin:${process.env.PATH}:/usr/sbin:/sbin`,
  LD_LIBRARY_PATH: listLibraries().join(':'),
}

/** Whether the tests run as root. Other users need their own user namespace to create networks. */
const isAdministrator = process.getuid!() === 0

/** Firewall rules of each kind of virtual router, for outgoing and incoming packets. */
const ROUTERS = {
  /** Forwards packets to the home only from an address and port to which the home has sent something. */
  portRestricted: { out: 'masquerade', in: '' },
  /** Forwards the same packets as `portRestricted`, but uses another outgoing port for each destination. */
  symmetric: { out: 'masquerade fully-random', in: '' },
  /** Forwards packets to the home from all ports of an address to which the home has sent something. */
  restricted: { out: 'update @asked { ip daddr . udp sport } masquerade', in: 'ip saddr . udp dport @asked' },
  fullCone: { out: 'masquerade', in: 'meta l4proto udp' },
  blocked: { out: 'drop', in: '' },
}

export type RouterKind = keyof typeof ROUTERS

/** Two virtual homes with the numbers 11 and 12, each behind its own router, and a TURN server between them. */
export class Homes {
  private constructor(
    private readonly network: ChildProcess,
    private readonly pid: string,
  ) {}

  /** Creates the virtual networks. Fails if the system does not allow that, or lacks the necessary programs. */
  static async start(): Promise<Homes> {
    const owner = isAdministrator ? [] : ['--user', '--map-root-user']
    const command = [...owner, '--net', '--mount', '--pid', '--fork', '--kill-child', 'sh', join(import.meta.dirname, 'network.sh')]
    const network = startProcess('unshare', command, { env: environment, stdio: ['pipe', 'pipe', 'pipe'] })
    const errors = text(network.stderr!)
    const [pid] = await Promise.race([once(network.stdout!, 'data'), once(network, 'exit').then(() => [])])
    if (!pid) throw new Error(`There can be no networks of their own here: ${(await errors).trim()}`)
    return new Homes(network, String(pid).trim())
  }

  /** Starts a program in one of the networks. @param place "home" or "router" with its number, or "internet" */
  enter(place: `home${HomeNumber}` | `router${HomeNumber}` | 'internet', command: string[], options: SpawnOptions = {}): ChildProcess {
    const owner = isAdministrator ? [] : ['--user', '--preserve-credentials']
    const enter = ['--target', this.pid, ...owner, '--net', '--mount', '--pid', 'ip', 'netns', 'exec', place]
    return startProcess('nsenter', [...enter, ...command], { ...options, env: { ...environment, ...options.env } })
  }

  async setRouter(number: HomeNumber, kind: RouterKind) {
    const { out, in: admitted } = ROUTERS[kind]
    await this.run(
      `router${number}`,
      ['nft', '-f', '-'],
      `flush ruleset
      table inet filter {
        set asked { type ipv4_addr . inet_service; flags dynamic; timeout 1m; }
        # The port that the router lends to a home must not be taken by its own answer to somebody who was early.
        chain own { type filter hook input priority filter; iifname outside ct state new drop; }
        chain out { type nat hook postrouting priority srcnat; jump postrouting_miniupnpd; oifname outside ${out}; }
        chain in { type nat hook prerouting priority dstnat; jump prerouting_miniupnpd; ${admitted && `iifname outside ${admitted} dnat ip to 192.168.${number}.2;`} }
        chain miniupnpd {}
        chain prerouting_miniupnpd {}
        chain postrouting_miniupnpd {}
      }\n`,
    )
  }

  /** Blocks all traffic through a virtual router until the work is done. */
  async whileCutOff(number: HomeNumber, work: () => Promise<unknown>) {
    await this.run(`router${number}`, ['nft', 'table inet cut { chain through { type filter hook forward priority filter; policy drop; }; }'])
    await work().finally(() => this.run(`router${number}`, ['nft', 'delete table inet cut']))
  }

  /** Changes the public address of a virtual router, like after a new dial-in. */
  async moveRouter(number: HomeNumber, address: string) {
    await this.run(`router${number}`, ['sh', '-c', `ip address flush outside && ip address add ${address}/24 dev outside && ip route add default via 9.0.0.1`])
  }

  /** Makes a router open ports on request, by one of the two protocols. */
  async openOnDemand(number: HomeNumber, protocol: 'upnp' | 'natpmp') {
    const router = `router${number}` as const
    const settings = {
      ext_ifname: 'outside',
      listening_ip: 'inside',
      [`enable_${protocol}`]: 'yes',
      secure_mode: 'yes',
      ipv6_disable: 'yes',
      uuid: randomUUID(),
      friendly_name: `Box ${number}`,
      model_name: 'B1',
      manufacturer_name: 'Maker',
    }
    await this.run(
      router,
      ['tee', `/run/${router}`],
      Object.entries(settings)
        .map((setting) => `${setting.join('=')}\n`)
        .join(''),
    )
    // The UPnP service of the router is already running if a test is repeated.
    await this.run(router, ['sh', '-c', `kill -0 $(cat /run/${router}.pid) || miniupnpd -f /run/${router} -P /run/${router}.pid`])
  }

  async run(place: Parameters<Homes['enter']>[0], command: string[], input = ''): Promise<string> {
    const child = this.enter(place, command, { stdio: ['pipe', 'pipe', 'pipe'] })
    // Errors are ignored, as some programs exit without reading their input.
    child.stdin!.on('error', () => {}).end(input)
    const [output, errors, [code]] = await Promise.all([text(child.stdout!), text(child.stderr!), once(child, 'exit')])
    if (code !== 0) throw new Error(`${command.join(' ')}: ${errors}`)
    return output
  }

  async close() {
    this.network.stdin!.end()
    await once(this.network, 'exit')
  }
}
