// Replaces positions in built scripts by those in their sources, in a user's log: npm run trace -- FILE, or with the log as input.
// For a packed launcher, set MAPS to its folder in dist/release/maps.
import { readFileSync } from 'node:fs'
import { SourceMap } from 'node:module'
import { join, resolve } from 'node:path'
import { walkFolderSync } from '../runtime/files/walkFolder.js'

const built = resolve(process.env.MAPS ?? 'dist')
const log = readFileSync(process.argv[2] ?? 0, 'utf8')

/** Paths of the source maps by the names of the scripts, which contain a digest and so are unique. */
const maps = new Map()
for (const part of ['main', 'renderer']) {
  for (const { parentPath, name } of walkFolderSync(join(built, part))) {
    if (name.endsWith('.map')) maps.set(name.slice(0, -'.map'.length), join(parentPath, name))
  }
}

/** A position such as "Save-Cg2NSutI.js:1:3769", with any path or URL in front. */
const PLACE = /(?:[\w+.-]+:\/\/\/?)?[^\s()'"]*?([\w.-]+\.m?js):(\d+):(\d+)/g

process.stdout.write(
  log.replace(PLACE, (place, file, line, column) => {
    if (!maps.has(file)) return place
    const { fileName, lineNumber, columnNumber } = new SourceMap(JSON.parse(readFileSync(maps.get(file), 'utf8'))).findOrigin(+line, +column)
    return fileName ? `${fileName.replace(/^(\.\.\/)+/, '')}:${lineNumber}:${columnNumber}` : place
  }),
)
