// Writes runtime/game/natives/natives.json: what takes the place of native libraries on processors that the game does not
// know. Run it with the published version file of 1.19.3, the first version that brings builds for ARM:
//   node scripts/writeNatives.mjs 1.19.3.json
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const CENTRAL = 'https://repo1.maven.org/maven2/'
const MODULES = ['lwjgl', 'lwjgl-freetype', 'lwjgl-glfw', 'lwjgl-jemalloc', 'lwjgl-openal', 'lwjgl-opengl', 'lwjgl-stb', 'lwjgl-tinyfd']
/** With these versions, an entry of the version file names the natives of all systems. */
const OLD = ['3.1.6', '3.2.1', '3.2.2']
/** With these, each system has an entry of its own. */
const NEW = ['3.3.1', '3.3.2', '3.3.3']

const published = new Map(JSON.parse(readFileSync(process.argv[2], 'utf8')).libraries.map(({ name, downloads }) => [name, { name, downloads }]))

/** A library of which no digest is known here: the launcher then only checks that it is whole. */
function atCentral(name) {
  const [group, artifact, version, classifier] = name.split(':')
  const path = `${group.replaceAll('.', '/')}/${artifact}/${version}/${[artifact, version, classifier].filter(Boolean).join('-')}.jar`
  return { name, downloads: { artifact: { path, url: CENTRAL + path, sha1: '', size: -1 } } }
}

/** macOS and Windows: the game's own builds for ARM, which came with 1.19, serve the versions before it. */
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

/** Linux: LWJGL itself is built for these processors. Its Java part and its natives have to be of one version. */
function replaceByLwjgl(classifier, getVersion) {
  const rows = {}
  for (const version of [...OLD, ...NEW]) {
    const target = getVersion(version)
    for (const module of MODULES) {
      // Freetype came with 3.3.2.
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
  // What has no replacement is known all the same.
  'linux-arm64': { ...replaceByLwjgl('natives-linux-arm64', onArm), 'net.java.jinput:jinput-platform:2.0.5:natives': null },
  'linux-arm32': replaceByLwjgl('natives-linux-arm32', onArm),
  // The first version that is built for this processor.
  'linux-riscv64': replaceByLwjgl('natives-linux-riscv64', () => '3.3.4'),
}
const writeTable = ([platform, rows]) => {
  const lines = Object.entries(rows).map(([key, replacement]) => `    ${JSON.stringify(key)}: ${JSON.stringify(replacement)}`)
  return `  ${JSON.stringify(platform)}: {\n${lines.join(',\n')}\n  }`
}
const text = `{\n${Object.entries(natives).map(writeTable).join(',\n')}\n}\n`
writeFileSync(join(import.meta.dirname, '../runtime/game/natives/natives.json'), text)
