// The few places where a program of Linux reads or writes paths in its streams.
import { Transform } from 'node:stream'
import { toLinux, toWindows } from './places.mjs'

/** What stands between a program and its stand-in, by descriptor. */
export function getTranslators(name, words) {
  if (name === 'chrome') return { 4: forEachPiece('\0', translateFileInfo) }
  if (words.includes('MultiJarLauncher')) return { 0: forEachPiece('\n', translateOrder) }
  if (name === 'java' || name === 'javaw') return { 1: forEachPiece('\n', (line) => translateReport(line, words)) }
  return {}
}

/** The browser tells where a dropped file lies. */
function translateFileInfo(message) {
  return message.replace(/^(\{"id":\d+,"result":\{"path":)("[^"]*")/, (_all, head, path) => head + JSON.stringify(toWindows(JSON.parse(path))))
}

/** The programs of Forge's installer get their arguments in Base64. */
function translateOrder(line) {
  return Buffer.from(String(Buffer.from(line, 'base64')).split('\0').map(toLinux).join('\0')).toString('base64')
}

/** The stand-in game tells what it was started with. */
function translateReport(line, words) {
  return line.replace(/^(Stand-in game: )(.*)/, (_all, head, report) => {
    const given = new Map(words.map((word) => [toLinux(word), word]))
    const translated = JSON.stringify(JSON.parse(report, (_name, value) => given.get(value) ?? value))
    // It stays ASCII, or the launcher would guess the game's encoding by it.
    return head + translated.replace(/[^ -~]/g, (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`)
  })
}

/** What is not changed stays as it is, in whatever encoding. */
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
