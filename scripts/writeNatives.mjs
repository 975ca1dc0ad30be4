// Writes `runtime/game/natives/natives.json`: replacements for native libraries on processors that the game does not support.
// Its argument is the published JSON file of 1.19.3, the first version with libraries for ARM:
//   node scripts/writeNatives.mjs 1.19.3.json
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const CENTRAL = 'https://repo1.maven.org/maven2/'
const MODULES = ['lwjgl', 'lwjgl-freetype', 'lwjgl-glfw', 'lwjgl-jemalloc', 'lwjgl-openal', 'lwjgl-opengl', 'lwjgl-stb', 'lwjgl-tinyfd']
/** Versions of LWJGL for which one entry of the version's file lists the native libraries of all systems. */
const OLD = ['3.1.6', '3.2.1', '3.2.2']
/** Versions of LWJGL with a separate entry for each system. */
const NEW = ['3.3.1', '3.3.2', '3.3.3']

const published = new Map(JSON.parse(readFileSync(process.argv[2], 'utf8')).libraries.map(({ name, downloads }) => [name, { name, downloads }]))

/** Entry for a library on Maven Central without a known digest. The launcher then only checks that the archive is complete. */
function atCentral(name) {
  const [group, artifact, version, classifier] = name.split(':')
  const path = `${group.replaceAll('.', '/')}/${artifact}/${version}/${[artifact, version, classifier].filter(Boolean).join('-')}.jar`
  return { name, downloads: { artifact: { path, url: CENTRAL + path, sha1: '', size: -1 } } }
}

/** Replaces libraries on macOS and Windows: older versions get the ARM libraries that the game has since 1.19. */
function replaceByPublished(system) {
  const rows = {}
  const replace = (key, name) => published.has(name) && (rows[key] = published.get(name))
  for (const version of OLD) {
    for (const module of MODULES) {
      replace(`org.lwjgl:${module}:${version}`, `org.lwjgl:${module}:3.3.1`)
      replace(`org.lwjgl:${module}:${version}:natives`, `org.lwjgl:${module}:3.3.1:natives-${system}-arm64`)
    }
  }
  for (const version of ['4.4.0', '5.8.0', '5.10.0']) replace(`net.java.dev.jna:jna:${version}`, 'net.java.dev.jna:jna:5.12.1')
  for (const name of ['platform:3.4.0', 'jna-platform:5.8.0', 'jna-platform:5.10.0']) {
    replace(`net.java.dev.jna:${name}`, 'net.java.dev.jna:jna-platform:5.12.1')
  }
  if (system === 'macos') {
    for (const kind of ['', ':natives']) replace(`ca.weblite:java-objc-bridge:1.0.0${kind}`, 'ca.weblite:java-objc-bridge:1.1')
  }
  return rows
}

/** Replaces libraries on Linux by LWJGL's own builds. The Java part is replaced too, as its version has to match the native one. */
function replaceByLwjgl(classifier, getVersion) {
  const rows = {}
  for (const version of [...OLD, ...NEW]) {
    const target = getVersion(version)
    for (const module of MODULES) {
      // LWJGL has the module for Freetype since 3.3.2.
      if (module === 'lwjgl-freetype' && !['3.3.2', '3.3.3'].includes(version)) continue
      const name = `org.lwjgl:${module}:${version}`
      if (target !== version) rows[name] = atCentral(`org.lwjgl:${module}:${target}`)
      rows[`${name}:${OLD.includes(version) ? 'natives' : 'natives-linux'}`] = atCentral(`org.lwjgl:${module}:${target}:${classifier}`)
    }
  }
  return rows
}

const onArm = (version) => (version === '3.3.3' ? version : '3.3.2')
const natives = {
  'osx-arm64': replaceByPublished('macos'),
  'windows-arm64': replaceByPublished('windows'),
  // Null marks a library as known although it has no replacement.
  'linux-arm64': { ...replaceByLwjgl('natives-linux-arm64', onArm), 'net.java.jinput:jinput-platform:2.0.5:natives': null },
  'linux-arm32': replaceByLwjgl('natives-linux-arm32', onArm),
  // 3.3.4 is the first version with builds for RISC-V.
  'linux-riscv64': replaceByLwjgl('natives-linux-riscv64', () => '3.3.4'),
}
const writeTable = ([platform, rows]) => {
  const lines = Object.entries(rows).map(([key, replacement]) => `    ${JSON.stringify(key)}: ${JSON.stringify(replacement)}`)
  return `  ${JSON.stringify(platform)}: {\n${lines.join(',\n')}\n  }`
}
const text = `{\n${Object.entries(natives).map(writeTable).join(',\n')}\n}\n`
writeFileSync(join(import.meta.dirname, '../runtime/game/natives/natives.json'), text)
