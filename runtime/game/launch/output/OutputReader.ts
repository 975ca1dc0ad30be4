/** Printed once the game shows its window, or a server loads its world. Each generation of the game has its own. */
const READY_MARKERS = [
  'Missing metadata in pack',
  'Registering resource reload listener',
  'Reloading ResourceManager',
  'LWJGL Version: ',
  'OpenAL initialized.',
  ' Preparing level ',
]
/** From here on, the output tells why the game failed. Each loader puts something else before it. */
const CRASH = /---- Minecraft Crash Report ----|Failed to start the minecraft server|FAILED TO BIND TO PORT/
/** A crash of Java itself. After the player has left the game, it is harmless: graphics drivers can fail as the window closes. */
const JAVA_CRASH = /(# )?(A fatal error has been detected by|There is insufficient memory for) the Java Runtime/
/** As games, servers and mod loaders say it. What follows the name of the file is not part of it. */
const CRASH_LOCATION = /crash report (?:has been )?saved to:?(?: #@!@#)?(.*\.txt|.*)/i
/** Old versions of Forge print such a report of their loading screen at each start, and go on. */
const HARMLESS_REPORT = 'Loading screen debug info'
/** When its window takes long to close, the game reports that as a crash, names the file, and closes all the same. */
const SLOW_CLOSE = /^\s*Description: Client shutdown\s*$/
/** How the game itself names the file, in the same breath as the report. The world names its own in other words. */
const GAME_CRASHED = 'Game crashed!'
/** What the game says once the player has left it, before it saves the world and closes its window. */
const LEFT = /(^|[\]):] |CDATA\[)Stopping!(\]\]>|\s*$)/
/** What stands before the words of a player: "[CHAT]" on their own screen, and a name in the log of a server. */
const SPEAKER = /\[CHAT\]|<[^<>="]+> |\* \S+ /
/** In XML, who writes stands a line above the message. */
const XML_EVENT = /<(\w+:)?Event\b/
const XML_MESSAGE = /<(\w+:)?Message>/

const MAX_CRASH_REPORT = 1024 * 1024
const MAX_LINE = 64 * 1024

/** Finds in the output of a game what the launcher has to know. */
export class OutputReader {
  isReady = false
  isLeft = false
  /** What the game printed from the last crash marker on. */
  crashReport = ''
  crashReportLocation = ''
  private isClosingSlowly = false
  private unfinishedLine = ''
  private xmlEvent = ''

  read(text: string): void {
    if (this.crashReport) this.crashReport += text.slice(0, MAX_CRASH_REPORT - this.crashReport.length)

    // The unfinished line is looked at now and again with what follows: the game may wait or end in the middle of it.
    const lines = (this.unfinishedLine + text).split('\n')
    this.unfinishedLine = lines.at(-1)!.slice(-MAX_LINE)
    for (const [i, line] of lines.entries()) {
      if (XML_EVENT.test(line)) this.xmlEvent = line
      const crash = this.find(CRASH, line) ?? (this.isLeft ? undefined : this.find(JAVA_CRASH, line))
      if (crash) {
        this.crashReport = [line.slice(crash.index), ...lines.slice(i + 1)].join('\n').slice(0, MAX_CRASH_REPORT)
        this.isClosingSlowly = false
      } else if (line.includes(HARMLESS_REPORT)) this.crashReport = ''
      else if (this.isLeft && this.crashReport && SLOW_CLOSE.test(line)) {
        this.crashReport = ''
        this.isClosingSlowly = true
      }
      if (!this.isClosingSlowly || !line.includes(GAME_CRASHED)) {
        this.crashReportLocation = this.find(CRASH_LOCATION, line)?.[1].trim() ?? this.crashReportLocation
      }
      this.isLeft ||= !!this.find(LEFT, line)
      this.isReady ||= READY_MARKERS.some((marker) => line.includes(marker))
    }
  }

  /** Finds what the program says itself. */
  private find(pattern: RegExp, line: string): RegExpExecArray | undefined {
    const match = pattern.exec(line)
    if (!match) return undefined
    const head = line.slice(0, match.index)
    return isSpeech(XML_MESSAGE.test(head) ? this.xmlEvent + head : head) ? undefined : match
  }
}

/**
 * The game also writes down what players say, and how they call things. All that comes as mere news of the thread that runs the
 * world: of a crash, that tells as an error, or by the program's own output.
 */
function isSpeech(head: string): boolean {
  const isNewsOfWorld = head.includes('Server thread') && /\bINFO\b/.test(head) && !/["[]STDOUT/.test(head)
  return isNewsOfWorld || SPEAKER.test(head)
}
