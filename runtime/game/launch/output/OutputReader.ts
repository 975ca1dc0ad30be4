/** Text that a game prints when it shows its window, or a server when it loads its world. It depends on the game's version. */
const READY_MARKERS = [
  'Missing metadata in pack',
  'Registering resource reload listener',
  'Reloading ResourceManager',
  'LWJGL Version: ',
  'OpenAL initialized.',
  ' Preparing level ',
]
/** The output from this text on explains the crash. Mod loaders print different text before it. */
const CRASH = /---- Minecraft Crash Report ----|Failed to start the minecraft server|FAILED TO BIND TO PORT/
/** A crash of Java itself. Ignored after the user has left the game, as graphics drivers can crash while the window closes. */
const JAVA_CRASH = /(# )?(A fatal error has been detected by|There is insufficient memory for) the Java Runtime/
/** Path of the crash report, as games, servers and mod loaders print it. Text after the file name is ignored. */
const CRASH_LOCATION = /crash report (?:has been )?saved to:?(?: #@!@#)?(.*\.txt|.*)/i
/** Old versions of Forge print a crash report about their loading screen at each start, but continue. */
const HARMLESS_REPORT = 'Loading screen debug info'
/** If closing the window takes long, the game reports a crash and names the file, but closes normally. */
const SLOW_CLOSE = /^\s*Description: Client shutdown\s*$/
/** The game prints this before the file name of a `SLOW_CLOSE` report. A crash of the world is reported in other words. */
const GAME_CRASHED = 'Game crashed!'
/** Printed when the user has left the game, before the world is saved and the window closes. */
const LEFT = /(^|[\]):] |CDATA\[)Stopping!(\]\]>|\s*$)/
/** Text before a player's message: "[CHAT]" in the log of a client, the player's name in the log of a server. */
const SPEAKER = /\[CHAT\]|<[^<>="]+> |\* \S+ /
/** In XML output, the thread and level are in the line above the message. */
const XML_EVENT = /<(\w+:)?Event\b/
const XML_MESSAGE = /<(\w+:)?Message>/

const MAX_CRASH_REPORT = 1024 * 1024
const MAX_LINE = 64 * 1024

/** Reads from a game's output whether the game is ready, was left by the user, or has crashed. */
export class OutputReader {
  isReady = false
  isLeft = false
  /** Output of the game since the last crash marker. */
  crashReport = ''
  crashReportLocation = ''
  private isClosingSlowly = false
  private unfinishedLine = ''
  private xmlEvent = ''

  read(text: string): void {
    if (this.crashReport) this.crashReport += text.slice(0, MAX_CRASH_REPORT - this.crashReport.length)

    // Checks an unfinished line now, and again with the text that follows: the game may pause or end in the middle of a line.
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

  /** Searches a line of the output for text of the game itself. Ignores messages of players. */
  private find(pattern: RegExp, line: string): RegExpExecArray | undefined {
    const match = pattern.exec(line)
    if (!match) return undefined
    const head = line.slice(0, match.index)
    return isSpeech(XML_MESSAGE.test(head) ? this.xmlEvent + head : head) ? undefined : match
  }
}

/**
 * Whether the text after `head` may come from a player. The server's thread logs chat messages and the names of things as INFO.
 * Crashes are logged as errors, or printed to standard output.
 */
function isSpeech(head: string): boolean {
  const isNewsOfWorld = head.includes('Server thread') && /\bINFO\b/.test(head) && !/["[]STDOUT/.test(head)
  return isNewsOfWorld || SPEAKER.test(head)
}
