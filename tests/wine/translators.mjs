// Converts paths in the input and output of Linux programs, which Windows programs call under Wine.
import { Transform } from 'node:stream'
import { toLinux, toWindows } from './places.mjs'

/** Streams that convert paths between a Linux program and its stand-in on Windows, by file descriptor. */
export function getTranslators(name, words) {
  if (name === 'chrome') return { 4: forEachPiece('\0', translateFileInfo) }
  if (words.includes('MultiJarLauncher')) return { 0: forEachPiece('\n', translateOrder) }
  if (name === 'java' || name === 'javaw') return { 1: forEachPiece('\n', (line) => translateReport(line, words)) }
  return {}
}

/** Converts the path of a dropped file, which the browser returns. */
function translateFileInfo(message) {
  return message.replace(/^(\{"id":\d+,"result":\{"path":)("[^"]*")/, (_all, head, path) => head + JSON.stringify(toWindows(JSON.parse(path))))
}

/** Converts paths in the arguments of an installer's programs, which are sent in Base64. */
function translateOrder(line) {
  return Buffer.from(String(Buffer.from(line, 'base64')).split('\0').map(toLinux).join('\0')).toString('base64')
}

/** Converts paths in the stand-in game's report about the arguments of its start. */
function translateReport(line, words) {
  return line.replace(/^(Stand-in game: )(.*)/, (_all, head, report) => {
    const given = new Map(words.map((word) => [toLinux(word), word]))
    const translated = JSON.stringify(JSON.parse(report, (_name, value) => given.get(value) ?? value))
    // The report is written in ASCII characters, as others would influence the encoding that the launcher detects.
    return head + translated.replace(/[^ -~]/g, (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`)
  })
}

/** Converts a stream piece by piece. Unchanged pieces keep their original bytes, as their encoding may not be UTF-8. */
function forEachPiece(separator, translate) {
  let rest = Buffer.alloc(0)
  return new Transform({
    transform(bytes, _encoding, done) {
      rest = Buffer.concat([rest, bytes])
      const pieces = []
      for (let end; (end = rest.indexOf(separator)) >= 0; rest = rest.subarray(end + 1)) {
        const text = rest.toString('utf8', 0, end)
        const translated = translate(text)
        pieces.push(translated === text ? rest.subarray(0, end + 1) : Buffer.from(translated + separator))
      }
      done(null, Buffer.concat(pieces))
    },
    flush: (done) => done(null, rest),
  })
}
