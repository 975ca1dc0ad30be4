import { compareDottedVersion } from '#shared/versions/versionOrder'

/** A Log4j configuration, written into the game's working directory and passed to Java by its name alone. */
export interface LogConfiguration {
  name: string
  content: string
}

export const getLogArgument = ({ name }: LogConfiguration) => `-Dlog4j.configurationFile=${name}`

/** Versions from before 1.0, such as "b1.7.3" and "inf-20100618". */
const FIRST_VERSIONS = /^(a|b|c|inf?|rd)-?\d/

/**
 * Returns a log configuration against the vulnerability of Log4j: from 1.7 to 1.18, the game evaluates "${…}" in every logged
 * line, even in chat messages, and can load foreign code. The makers' own fix is missing for servers and in some version files.
 * @param minecraft version of the game. An unknown name, such as "3D Shareware", counts as vulnerable
 * @returns undefined for versions that are not vulnerable
 */
export function getSafeLog(minecraft: string): LogConfiguration | undefined {
  const isSnapshot = /^\d\dw/.test(minecraft)
  const release = /^\d+(\.\d+)+/.exec(minecraft)?.[0]
  const isSafeRelease = release && (compareDottedVersion(release, '1.7') < 0 || compareDottedVersion(release, '1.18.0') > 0)
  if (isSnapshot ? parseInt(minecraft) > 21 : isSafeRelease || FIRST_VERSIONS.test(minecraft)) return undefined
  // Before 1.12, the evaluation cannot be disabled. Lines with "${" are then not logged at all.
  const canWriteAll = !isSnapshot && release && compareDottedVersion(release, '1.12') >= 0
  return { name: 'safe-log.xml', content: createConfiguration(canWriteAll ? '' : LEAVE_OUT) }
}

/** Whether the log configuration of a game version blocks commands in log lines (Log4Shell), like the launcher's own. */
export function isAsSafe(configuration: string, { content }: LogConfiguration): boolean {
  if (/<RegexFilter[^>]*\$[^>]*onMatch="DENY"/.test(configuration)) return true
  const isOff = configuration.includes('{nolookups}') && !/%[-.\d]*m(sg|essage)?(?![a-z]|\{nolookups\})/.test(configuration)
  return isOff && !content.includes(LEAVE_OUT)
}

const LEAVE_OUT = '<RegexFilter regex="(?s).*[$][{].*" onMatch="DENY" onMismatch="NEUTRAL"/>'

/**
 * Log4j configuration like that of the game's own servers, but without the evaluation of "${…}". Its queue feeds the server's
 * window.
 */
const createConfiguration = (filter: string) => `<?xml version="1.0" encoding="UTF-8"?>
<Configuration status="WARN" packages="com.mojang.util">
  <Appenders>
    <Console name="Output" target="SYSTEM_OUT">
      <PatternLayout pattern="[%d{HH:mm:ss}] [%t/%level]: %msg{nolookups}%n"/>
    </Console>
    <Queue name="ServerGuiConsole">
      <PatternLayout pattern="[%d{HH:mm:ss} %level]: %msg{nolookups}%n"/>
    </Queue>
    <RollingRandomAccessFile name="File" fileName="logs/latest.log" filePattern="logs/%d{yyyy-MM-dd}-%i.log.gz">
      <PatternLayout pattern="[%d{HH:mm:ss}] [%t/%level]: %msg{nolookups}%n"/>
      <Policies>
        <TimeBasedTriggeringPolicy/>
        <OnStartupTriggeringPolicy/>
      </Policies>
    </RollingRandomAccessFile>
  </Appenders>
  <Loggers>
    <Root level="info">
      <Filters>
        <MarkerFilter marker="NETWORK_PACKETS" onMatch="DENY" onMismatch="NEUTRAL"/>
        ${filter}
      </Filters>
      <AppenderRef ref="Output"/>
      <AppenderRef ref="ServerGuiConsole"/>
      <AppenderRef ref="File"/>
    </Root>
  </Loggers>
</Configuration>
`
