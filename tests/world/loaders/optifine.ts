/*
 * Imitates OptiFine's website and its mirror for two builds. For each build, it compiles a class
 * with the version constants, packs it in the old or new format, and offers the same jar in both
 * places. The pages that list the builds are derived from the same table, so lists and downloads
 * agree.
 */
import { compileJava, createJar } from '../jars.ts'
import { offerLibrary } from '../libraries.ts'
import type { World } from '../World.ts'
import { buildInstallerTools } from './installerTools.ts'

const SITE = 'https://optifine.net'
const MIRROR = 'https://bmclapi2.bangbang93.com/optifine'

const BUILDS = [
  { mcversion: '1.20.1', patch: 'I6' },
  { mcversion: '1.12.2', patch: 'G5' },
]

/** Serves stand-ins for OptiFine's website and the mirror. The build for 1.12.2 has the old format, which needs no patching. */
export async function serveOptifine(world: World) {
  // Only the class files are needed here, to be merged into the newer jar.
  const { optifine: patcher } = await buildInstallerTools()
  for (const { mcversion, patch } of BUILDS) {
    // The constants make up the version: for 1.20.1 they give HD_U and I6, as in
    // OptiFine_1.20.1_HD_U_I6.jar.
    const constants = { OF_NAME: 'OptiFine', MC_VERSION: mcversion, OF_EDITION: 'HD_U', OF_RELEASE: patch }
    const fields = Object.entries(constants).map(([name, value]) => `public static final String ${name} = "${value}";`)
    const source = `package net.optifine; public class Config { ${fields.join(' ')} }`
    const { 'net/optifine/Config.class': config } = await compileJava(undefined, { 'Config.java': source })
    const isOld = mcversion === '1.12.2'
    // In the new format, the class lies below "notch/", next to the patcher and an embedded
    // launchwrapper.
    const jar = await createJar(
      isOld
        ? { 'net/optifine/Config.class': config! }
        : { 'notch/net/optifine/Config.class': config!, 'launchwrapper-of.txt': '2.3', 'launchwrapper-of-2.3.jar': await createJar({}), ...patcher },
    )
    const file = `OptiFine_${mcversion}_HD_U_${patch}.jar`
    // In HTML, the ampersand is written as &amp;amp; so the link must be decoded before it matches
    // the address offered next.
    world.offer(`${SITE}/adloadx?f=${file}`, `<span class="downloadButton"><a href="downloadx?f=${file}&amp;x=1234">Download</a></span>`)
    world.offer(`${SITE}/downloadx?f=${file}&x=1234`, jar)
    world.offer(`${SITE}/changelog?f=${file}`, `OptiFine ${mcversion} HD_U_${patch}\r\n- faster\r\n\r\nAn older build`)
    world.offer(`${MIRROR}/${mcversion}/HD_U/${patch}`, jar)
  }
  const rows = (mcversion: string) =>
    BUILDS.filter((build) => build.mcversion === mcversion).map(
      ({ patch }) => `<tr><td class="colFile">OptiFine HD U ${patch}</td><td class="colForge">Forge 47.1.3</td></tr>`,
    )
  world.offer(`${SITE}/home`, '<nav>Menu</nav><div class="content"><h1>OptiFine</h1><p>Makes the game <b>faster</b>.</p><script>alert(1)</script></div>')
  world.offer(
    `${SITE}/downloads`,
    `<div class="downloads"><h2>Minecraft 1.20.1</h2><table><tr><td>Version</td></tr>${rows('1.20.1')}</table>
      <div id="all1"><h2>Minecraft 1.12.2</h2><div><table>${rows('1.12.2')}</table></div></div></div>`,
  )
  // The three values in each entry are also the parts of the download path, as in 1.20.1/HD_U/I6.
  world.offer(`${MIRROR}/versionList`, JSON.stringify(BUILDS.map((build) => ({ ...build, type: 'HD_U' }))))
  await offerLibrary(world, 'net.minecraft:launchwrapper:1.12')
}
