import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'

/** The instance that a friend shares. Few ask for the list of its files, which can be long: it waits for them packed. */
export class FriendGame {
  private constructor(
    /** What all windows show of it. */
    readonly info: Omit<InstanceManifest, 'files'>,
    private readonly sizes: Map<string, number>,
    /** The JSON of the manifest. */
    readonly packedManifest: Buffer<ArrayBuffer>,
  ) {}

  static async create(manifest: InstanceManifest): Promise<FriendGame> {
    const { files, ...info } = manifest
    const sizes = new Map(files.map(({ path, size }) => [path, size!]))
    return new FriendGame(info, sizes, await promisify(gzip)(JSON.stringify(manifest), { level: 1 }))
  }

  /** Nothing for what is not shared. */
  getSize(path: string): number | undefined {
    return this.sizes.get(path)
  }

  async readFiles(): Promise<InstanceFile[]> {
    const manifest: InstanceManifest = JSON.parse(`${await promisify(gunzip)(this.packedManifest)}`)
    return manifest.files
  }
}
