/** Printed once the game shows its window, or a server loads its world. Each generation of the game has its own. */
const READY_MARKERS = [
  'Missing metadata in pack',
  'Registering resource reload listener',
  'Reloading ResourceManager',
  'LWJGL Version: ',
  'OpenAL initialized.',
  ' Preparing level ',
]
/** What stands before a message: nothing, the time and the names of those who write it, or the beginning of an XML element. */
const HEAD = /^(?:[^[]*<!\[CDATA\[|[\d-]+ [\d:]+ \[\w+\] |(?:\[[^\]]*\] ?)*(?:\([^)]*\) |: )(?:\[[\w.$<>]+:[\w$<>]+:-?\d+\]: )?)?/
/**
 * From a message on that begins so, the output tells why the game failed. The game also writes down what players say and do,
 * but their names stand before it.
 */
const CRASH = /^(---- Minecraft Crash Report ----|Failed to start the minecraft server|\W*FAILED TO BIND TO PORT)/
/** As games and servers say it. What follows the name of the file is not part of it. */
const CRASH_LOCATION = /^(?:#@!@# )?(?:Game crashed! |This )?[Cc]rash report (?:has been )?saved to:(?: #@!@#)?(.*\.txt|.*)/

const MAX_CRASH_REPORT = 1024 * 1024
const MAX_LINE = 64 * 1024

/** Finds in the output of a game what the launcher has to know. */
export class OutputReader {
  isReady = false
  /** What the game printed from the last crash marker on. */
  crashReport = ''
  crashReportLocation = ''
  private unfinishedLine = ''

  read(text: string): void {
    if (this.crashReport) this.crashReport += text.slice(0, MAX_CRASH_REPORT - this.crashReport.length)

    // The unfinished line is looked at now and again with what follows: the game may wait or end in the middle of it.
    const lines = (this.unfinishedLine + text).split('\n')
    this.unfinishedLine = lines.at(-1)!.slice(-MAX_LINE)
    for (const [i, line] of lines.entries()) {
      const message = line.replace(HEAD, '')
      if (CRASH.test(message)) this.crashReport = lines.slice(i).join('\n').slice(0, MAX_CRASH_REPORT)
      this.crashReportLocation = CRASH_LOCATION.exec(message)?.[1].trim() ?? this.crashReportLocation
      this.isReady ||= READY_MARKERS.some((marker) => line.includes(marker))
    }
  }
}
