import { createHash } from 'node:crypto'
import { buffer } from 'node:stream/consumers'
import { fromBufferPromise } from 'yauzl'
import type { InstallProfile } from '#shared/versions/InstallProfile'
import type { VersionManifest } from '#shared/versions/VersionManifest'
import { createJar, type JarFiles } from '../jars.ts'
import { offerLibrary } from '../libraries.ts'
import type { serveMinecraft } from '../minecraft.ts'
import type { World } from '../World.ts'
import { buildInstallerTools, runInstallerTools, type InstallerTools } from './installerTools.ts'

/** Name that the stand-in game reports after an installer has patched it. */
const BRAND = 'Made by an installer'

type Minecraft = Awaited<ReturnType<typeof serveMinecraft>>

/**
 * Also hosts the programs that NeoForge's installers run, because the helper that offers them uses
 * this repository for both loaders. The slash at the end is required: paths are appended directly.
 */
const FORGE_MAVEN = 'https://maven.minecraftforge.net/'
const NEOFORGED_MAVEN = 'https://maven.neoforged.net/releases/'
/** Version of the mappings (MCP) on which the patches are based. */
const MCP = '20230612.114412'

const count = (length: number, name: (number: number) => string) => Array.from({ length }, (_, number) => name(number))
/** NeoForge's list of versions in its original order: the oldest first, with builds for snapshots in between. */
const NEOFORGE = [
  ...['20.4.80-beta', '21.1.9', '26.1.0.0-alpha.1+snapshot-1', '26.1.0.0-alpha.3+snapshot-2', '26.1.0.0-alpha.12+pre-1'],
  ...count(20, (number) => `26.1.0.${number}-beta`),
  ...count(8, (number) => `26.1.2.${number}-beta`),
  ...['26.1.2.8', '26.1.2.9', '26.1.2.10'],
  ...count(12, (number) => `26.3.0.${number}-beta`),
  ...['26.3.0.12', '26.4.0.0-alpha.2+snapshot-1', '26.4.0.0-alpha.10+snapshot-1'],
]
/** The newest version of NeoForge for each game version of this year. Only these can be installed. */
const NEWEST_NEOFORGE = {
  '26.1-snapshot-2': '26.1.0.0-alpha.3+snapshot-2',
  '26.1-pre-1': '26.1.0.0-alpha.12+pre-1',
  '26.1': '26.1.0.19-beta',
  '26.1.2': '26.1.2.10',
  '26.3': '26.3.0.12',
  '26.4-snapshot-1': '26.4.0.0-alpha.10+snapshot-1',
}

/** Serves stand-ins for the repositories and version lists of Forge and NeoForge, with an installer of each format that has existed. */
export async function serveForge(world: World, minecraft: Minecraft) {
  // The tools run once, on one game jar, and all modern installers below share the results,
  // whatever game version they claim to be for.
  const tools = await buildInstallerTools()
  const made = await runInstallerTools(tools, minecraft.game, BRAND)
  const sha1 = (content: Buffer) => createHash('sha1').update(content).digest('hex')
  /** Serves an installer in the test internet, and its digest in a separate file. */
  async function offerInstaller(repository: string, name: string, files: JarFiles) {
    // The digest must be taken from the packed jar. With the classifier "installer", the name
    // net.minecraftforge:forge:1.20.1-47.2.0 becomes a file called
    // forge-1.20.1-47.2.0-installer.jar, from which offerForgeList later reads the version.
    const jar = await createJar(files)
    const { url } = await offerLibrary(world, `${name}:installer`, repository, jar)
    world.offer(`${url}.sha1`, sha1(jar))
    return url
  }
  // The ids requested below, 1.12.2 and 1.5.2, must be among the served manifests. Otherwise,
  // creating their installers fails as soon as minecraftArguments is read.
  const manifestOf = (id: string) => minecraft.manifests.find((manifest) => manifest.id === id)!

  // These names contain no game version. NeoForge's build for 1.20.1 still follows Forge's naming
  // scheme, and is therefore written out in the list below.
  const neoForge = (game: string, version: string) => ({
    game,
    id: `neoforge-${version}`,
    name: `net.neoforged:neoforge:${version}`,
    repository: NEOFORGED_MAVEN,
    profile: 'NeoForge',
  })
  // The four names on the left belong to the first four entries, since Promise.all keeps the
  // order. New entries must go after these four, or the names get the wrong addresses. The later
  // installers are served too, but their addresses are not needed here.
  const [forge, neoForged, oldNeoForged, newForge] = await Promise.all(
    [
      { game: '1.20.1', id: '1.20.1-forge-47.2.0', name: 'net.minecraftforge:forge:1.20.1-47.2.0', repository: FORGE_MAVEN, profile: 'forge' },
      neoForge('1.21.1', '21.1.9'),
      { game: '1.20.1', id: '1.20.1-forge-47.1.79', name: 'net.neoforged:forge:1.20.1-47.1.79', repository: NEOFORGED_MAVEN, profile: 'NeoForge' },
      { game: '26.3', id: '26.3-forge-65.0.4', name: 'net.minecraftforge:forge:26.3-65.0.4', repository: FORGE_MAVEN, profile: 'forge' },
      ...Object.entries(NEWEST_NEOFORGE).map(([game, version]) => neoForge(game, version)),
      { game: '1.21.1', id: '1.21.1-forge-52.0.1', name: 'net.minecraftforge:forge:1.21.1-52.0.1', repository: FORGE_MAVEN, profile: 'forge' },
    ].map(async ({ repository, ...loader }) => {
      // The repository only decides where the installer itself is served, so it is not passed on.
      const files = await createModernInstaller(world, tools, made, loader)
      return offerInstaller(repository, loader.name, files)
    }),
  )

  const late = await offerInstaller(FORGE_MAVEN, 'net.minecraftforge:forge:1.12.2-14.23.5.2860', await createLateInstaller(manifestOf('1.12.2')))
  const old = await offerInstaller(FORGE_MAVEN, 'net.minecraftforge:forge:1.5.2-7.8.1.738', await createOldInstaller(manifestOf('1.5.2'), minecraft.game))

  // Each key becomes a page of its own. Forge 52.0.1 for 1.21.1 is served above, but is on none of
  // these pages.
  offerForgeList(world, { '26.3': newForge!, '1.20.1': forge!, '1.12.2': late, '1.5.2': old })
  const lists = 'https://maven.neoforged.net/api/maven/versions/releases/net/neoforged'
  world.offer(`${lists}/neoforge`, JSON.stringify({ versions: NEOFORGE }))
  world.offer(`${lists}/forge`, JSON.stringify({ versions: ['1.20.1-47.1.79'] }))
  return { forge: { '1.20.1': forge!, '1.12.2': late, '1.5.2': old }, neoForged: { '1.21.1': neoForged!, '1.20.1': oldNeoForged! } }
}

/** Creates a stand-in for an installer of NeoForge, or of Forge for 1.13 and later. These run programs that patch the original game. */
async function createModernInstaller(
  world: World,
  tools: InstallerTools,
  made: Awaited<ReturnType<typeof runInstallerTools>>,
  { game: minecraft, id, name, profile }: { game: string; id: string; name: string; profile: string },
): Promise<JarFiles> {
  // For Forge, this includes the game version, as in "1.20.1-47.2.0"; for NeoForge it can be just
  // "21.1.9".
  const version = name.split(':')[2]!
  // The key in the tools is also the library's Maven name. The cast is needed because one value in
  // the tools, "optifine", is a set of class files instead of a jar; its key must not be passed
  // here.
  const offer = async (coordinate: keyof typeof tools) => ({
    name: coordinate,
    downloads: { artifact: await offerLibrary(world, coordinate, FORGE_MAVEN, tools[coordinate] as Buffer) },
  })
  // An entry in the profile's data has a value for each side. Square brackets enclose the Maven
  // name of a file, single quotes enclose literal text, and anything else is a path inside the
  // installer.
  const both = (value: string) => ({ client: value, server: value })
  // The quotes are part of the value and mark the digest as literal text. Client and server share
  // one digest because the tools ran on a single game jar.
  const digest = (content: Buffer) => both(`'${createHash('sha1').update(content).digest('hex')}'`)
  const forSide = (describe: (side: string) => string) => ({ client: describe('client'), server: describe('server') })
  // For Forge 47.2.0, this is libraries/net/minecraftforge/forge/1.20.1-47.2.0. The processors
  // write the argument files there, and run.sh refers to them by the same path.
  const scripts = `libraries/${name.split(':')[0]!.replaceAll('.', '/')}/${name.split(':')[1]}/${version}`
  // Describes a step for servers only, which copies a file out of the installer. The source path
  // must be one of the entries that this function returns at its end.
  const extract = (from: string, to: string) => ({
    sides: ['server' as const],
    jar: 'org.standin:console:1.0',
    classpath: ['org.standin:archive:1.0'],
    args: ['--task', 'EXTRACT_FILES', '--archive', '{INSTALLER}', '--from', from, '--to', to],
  })
  // Turns "1.20.1-47.2.0" into "47.2.0". A version without the prefix, such as "21.1.9", stays as
  // it is.
  const loaderVersion = version.replace(`${minecraft}-`, '')
  const gameArguments = ['--fml.mcVersion', minecraft, '--fml.forgeVersion', loaderVersion, '--fml.mcpVersion', MCP]
  // The test uses the id and not the profile: NeoForge for 1.20.1 has the id 1.20.1-forge-47.1.79,
  // and so does not get this argument.
  if (id.startsWith('neoforge')) gameArguments.push('--fml.neoForgeVersion', loaderVersion)
  // Up to 1.20, the loader uses a renamed copy of the game, for whose jar no digest is published.
  const isRenamed = minecraft === '1.20.1'
  // From 1.20.3 on, Forge's server is started with a "shim" jar, and only a file in that jar lists the game's libraries.
  const hasShim = profile === 'forge' && !isRenamed
  // Borrows the side, program and class path from the extracting step. Its arguments are replaced
  // completely, so the empty paths never reach the profile.
  const unpackLibraries = { ...extract('', ''), args: ['--task', 'BUNDLER_EXTRACT', '--input', '{MINECRAFT_JAR}', '--output', '{ROOT}/libraries/'] }

  // The order of the processors matters, as each reads what earlier ones wrote: the splitter makes
  // MC_SLIM, for 1.20.1 the renamer turns it into MC_SRG, and the patcher makes PATCHED from the
  // last of these. PATCHED_SHA comes from a run without the renamer, so for 1.20.1 the patcher
  // must produce the same bytes from the renamed jar. The patcher needs edition 2.0 of the archive
  // library and the others 1.0, so each step must run with its own class path.
  const installProfile: InstallProfile & { spec: number } = {
    spec: 1,
    profile,
    version: id,
    path: null,
    minecraft,
    data: {
      MOJMAPS: forSide((side) => `[net.minecraft:${side}:${minecraft}-${MCP}:mappings@txt]`),
      BINPATCH: forSide((side) => `/data/${side}.lzma`),
      MC_SLIM: forSide((side) => `[net.minecraft:${side}:${minecraft}-${MCP}:slim]`),
      MC_SLIM_SHA: digest(made.slim),
      MC_EXTRA: forSide((side) => `[net.minecraft:${side}:${minecraft}-${MCP}:extra]`),
      MC_EXTRA_SHA: digest(made.extra),
      ...(isRenamed && { MC_SRG: forSide((side) => `[net.minecraft:${side}:${minecraft}-${MCP}:srg]`) }),
      PATCHED: forSide((side) => `[net.minecraft:${side}:${minecraft}-${MCP}-${loaderVersion}:patched]`),
      PATCHED_SHA: digest(made.patched),
    },
    processors: [
      extract('data/run.sh', '{ROOT}/run.sh'),
      extract('data/unix_args.txt', `{ROOT}/${scripts}/unix_args.txt`),
      extract('data/win_args.txt', `{ROOT}/${scripts}/win_args.txt`),
      ...(hasShim ? [unpackLibraries] : []),
      {
        jar: 'org.standin:console:1.0',
        classpath: ['org.standin:archive:1.0'],
        args: ['--task', 'DOWNLOAD_MOJMAPS', '--version', minecraft, '--side', '{SIDE}', '--output', '{MOJMAPS}'],
      },
      {
        jar: 'org.standin:splitter:1.0',
        classpath: ['org.standin:archive:1.0'],
        args: ['--input', '{MINECRAFT_JAR}', '--slim', '{MC_SLIM}', '--extra', '{MC_EXTRA}'],
        outputs: { '{MC_SLIM}': '{MC_SLIM_SHA}', '{MC_EXTRA}': '{MC_EXTRA_SHA}' },
      },
      ...(isRenamed
        ? [
            {
              jar: 'org.standin:renamer:1.0',
              classpath: ['org.standin:archive:1.0'],
              args: ['--input', '{MC_SLIM}', '--output', '{MC_SRG}', '--names', '{MOJMAPS}'],
            },
          ]
        : []),
      {
        jar: 'org.standin:patcher:1.0',
        classpath: ['org.standin:archive:2.0'],
        args: ['--clean', isRenamed ? '{MC_SRG}' : '{MC_SLIM}', '--output', '{PATCHED}', '--apply', '{BINPATCH}'],
        outputs: { '{PATCHED}': '{PATCHED_SHA}' },
      },
    ],
    libraries: await Promise.all(
      (
        [
          'org.standin:console:1.0',
          'org.standin:splitter:1.0',
          'org.standin:renamer:1.0',
          'org.standin:patcher:1.0',
          'org.standin:archive:1.0',
          'org.standin:archive:2.0',
        ] as const
      ).map(offer),
    ),
  }
  // The shim's Maven name depends on the loader's version, so it cannot be a fixed key like the
  // other tools. For 26.3 the file is called forge-26.3-65.0.4-shim.jar, which must match the -jar
  // argument below.
  if (hasShim)
    installProfile.libraries.push({ name: `${name}:shim`, downloads: { artifact: await offerLibrary(world, `${name}:shim`, FORGE_MAVEN, tools.shim) } })
  // The main class has to come last, because Java passes everything after it to the program.
  const start = [
    '-p libraries/org/standin/bootstrap/1.0/bootstrap-1.0.jar',
    '--add-modules ALL-MODULE-PATH',
    '--add-opens java.base/java.util.jar=ALL-UNNAMED',
    // The second library is one of the game's own, and in none of the installer's lists.
    '-DlegacyClassPath=libraries/org/standin/bootstrap/1.0/bootstrap-1.0.jar:libraries/org/standin/core/2.0/core-2.0.jar',
    'standin.Bootstrap',
  ]
  // Java reads these lines from an argument file, where spaces and line breaks both separate
  // arguments. The launch target must follow the main class or the -jar option to reach the loader
  // instead of Java.
  const serverArguments = [
    '-DlibraryDirectory=libraries',
    ...(hasShim ? [`-jar forge-${version}-shim.jar`] : start),
    `--launchTarget forgeserver ${gameArguments.join(' ')}`,
  ].join('\n')
  // Holds only what the loader adds, and inherits the rest from the game. The placeholder
  // ${library_directory} is in ordinary quotes, so it stays in the JSON for the launcher to fill
  // in.
  const manifest: VersionManifest = {
    id,
    inheritsFrom: minecraft,
    type: 'release',
    time: '2023-09-27T16:09:46+00:00',
    releaseTime: '2023-09-27T16:09:46+00:00',
    mainClass: 'standin.Bootstrap',
    arguments: { game: ['--launchTarget', 'forgeclient', ...gameArguments], jvm: ['-DlibraryDirectory=${library_directory}'] },
    libraries: [
      await offer('org.standin:bootstrap:1.0'),
      // The first versions of NeoForge can only be distinguished from Forge by this library.
      profile === 'NeoForge'
        ? {
            name: 'net.neoforged.fancymodloader:loader:1.0',
            downloads: { artifact: await offerLibrary(world, 'net.neoforged.fancymodloader:loader:1.0', NEOFORGED_MAVEN) },
          }
        : {
            name: `net.minecraftforge:fmlloader:${version}`,
            downloads: { artifact: await offerLibrary(world, `net.minecraftforge:fmlloader:${version}`, FORGE_MAVEN) },
          },
    ],
  }
  // The patches must contain the same text that the tools were run with, or the digests in the
  // profile would not match. For Windows, only colons after ".jar" become semicolons, which leaves
  // other colons in the arguments alone.
  return {
    'install_profile.json': JSON.stringify(installProfile),
    'version.json': JSON.stringify(manifest),
    'data/client.lzma': BRAND,
    'data/server.lzma': BRAND,
    'data/run.sh': `java @user_jvm_args.txt @${scripts}/unix_args.txt "$@"\n`,
    'data/unix_args.txt': serverArguments,
    'data/win_args.txt': serverArguments.replaceAll('.jar:', '.jar;'),
  }
}

/** Creates a stand-in for the last installers for 1.12.2: in the new format, but with the finished loader instead of programs. */
async function createLateInstaller(game: VersionManifest): Promise<JarFiles> {
  const name = 'net.minecraftforge:forge:1.12.2-14.23.5.2860'
  // The server is started with this jar, and finds the other jars next to it, where the installer for servers puts them.
  const start = 'Main-Class: standin.StandInGame\r\nClass-Path: libraries/org/standin/core/1.1/core-1.1.jar minecraft_server.1.12.2.jar\r\n\r\n'
  const jar = await createJar({ 'META-INF/MANIFEST.MF': `Manifest-Version: 1.0\r\n${start}`, 'standin/brand.txt': 'Forge for 1.12.2' })
  // This is the Maven path for the name above. It also determines the jar's place in the
  // installer, below "maven/", so the two cannot differ.
  const path = 'net/minecraftforge/forge/1.12.2-14.23.5.2860/forge-1.12.2-14.23.5.2860.jar'
  // Digest and size describe the very jar that is packed into the installer.
  const artifact = { path, url: '', sha1: createHash('sha1').update(jar).digest('hex'), size: jar.length }
  const id = '1.12.2-forge-14.23.5.2860'
  // A version's minecraftArguments replace the inherited ones, so the game's own have to be
  // repeated before the tweak class is added.
  const manifest: VersionManifest = {
    id,
    inheritsFrom: '1.12.2',
    type: 'release',
    mainClass: 'net.minecraft.launchwrapper.Launch',
    minecraftArguments: `${game.minecraftArguments} --tweakClass net.minecraftforge.fml.common.launcher.FMLTweaker`,
    libraries: [{ name, downloads: { artifact } }],
  }
  // Without processors, there is nothing to run: the path names the library whose jar the
  // installer brings along.
  return {
    'install_profile.json': JSON.stringify({
      spec: 0,
      profile: 'forge',
      version: id,
      path: name,
      minecraft: '1.12.2',
      data: {},
      processors: [],
      libraries: manifest.libraries,
    }),
    'version.json': JSON.stringify(manifest),
    [`maven/${path}`]: jar,
  }
}

/** Creates a stand-in for Forge's first installers: they contain a single jar, whose classes replace some of the game's. */
async function createOldInstaller(game: VersionManifest, gameJar: Buffer): Promise<JarFiles> {
  // Used both as filePath in the profile and as the name of the entry, which have to agree.
  const universal = 'minecraftforge-universal-1.5.2-7.8.1.738.jar'
  // The class is copied unchanged from the game, so the universal jar contains an entry that also
  // exists in the game's jar.
  const changed = await readClass(gameJar, 'standin/Brand.class')
  const versionInfo = {
    id: '1.5.2-Forge7.8.1.738',
    type: 'release',
    time: '2013-07-01T02:11:24+0000',
    releaseTime: '2013-04-25T15:45:00+0000',
    minecraftArguments: game.minecraftArguments,
    mainClass: 'net.minecraft.launchwrapper.Launch',
    libraries: [{ name: 'net.minecraftforge:minecraftforge:7.8.1.738', url: 'http://files.minecraftforge.net/maven/' }],
  }
  // The file's name does not follow Maven's layout, so path states which library it is. It equals
  // the library's name in versionInfo, and target equals the id there.
  const install = {
    profileName: 'Forge',
    target: versionInfo.id,
    path: 'net.minecraftforge:minecraftforge:7.8.1.738',
    version: 'Forge 7.8.1.738',
    filePath: universal,
    minecraft: '1.5.2',
    stripMeta: true,
  }
  // Here the version's JSON is nested in the profile, whereas the newer formats have a separate
  // version.json.
  return {
    'install_profile.json': JSON.stringify({ install, versionInfo }),
    [universal]: await createJar({ 'standin/Brand.class': changed, 'standin/brand.txt': 'Forge for 1.5.2' }),
  }
}

/**
 * Reads entries one after another and stops at the first with this name.
 */
async function readClass(jar: Buffer, name: string): Promise<Buffer> {
  const zip = await fromBufferPromise(jar)
  for await (const entry of zip.eachEntry()) {
    if (entry.fileName === name) return buffer(await zip.openReadStreamPromise(entry))
  }
  // Fails while the test world is being set up, rather than packing an installer without the
  // class.
  throw new Error(`There is no ${name} in the game`)
}

/** Serves stand-ins for the HTML pages on which Forge lists its versions. */
function offerForgeList(world: World, installers: Record<string, string>) {
  for (const [minecraft, url] of Object.entries(installers)) {
    // From forge-1.12.2-14.23.5.2860-installer.jar, this takes "14.23.5.2860". Only digits and
    // dots are accepted, so an address with a version like "1.0-beta" would make this line throw.
    const [, version] = /\/forge-.*?-([\d.]+)-installer/.exec(url)!
    // The link labelled "Installer" leads to an advertisement, and only the one in the tooltip
    // leads to the file.
    const page = `<ul><li class="elem-active">${minecraft}</li></ul>
      <table class="download-list"><tbody><tr>
        <td class="download-version">${version} <i class="promo-recommended"></i></td>
        <td class="download-time">2023-09-27</td>
        <td><ul class="download-links"><li><a href="https://ads.example/">Installer</a>
          <div class="info-tooltip"><a href="${url}">direct</a></div></li></ul></td>
      </tr></tbody></table>`
    world.offer(`https://files.minecraftforge.net/net/minecraftforge/forge/index_${minecraft}.html`, page)
  }
}
