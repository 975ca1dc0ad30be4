import { compareDottedVersion } from '#shared/versions/versionOrder'

/** A file that tells the game how to write its log. It lies where the game starts, and is told by its name alone. */
export interface LogConfiguration {
  name: string
  content: string
}

/** How Java is told of it. */
export const getLogArgument = ({ name }: LogConfiguration) => `-Dlog4j.configurationFile=${name}`

/** Versions from before 1.0, such as "b1.7.3" and "inf-20100618". */
const FIRST_VERSIONS = /^(a|b|c|inf?|rd)-?\d/

/**
 * From 1.7 to 1.18, the game does what stands between "${" and "}" in a line of its log, also in one that another player has
 * said: it even loads foreign code. Clients get a configuration from the game's makers against it, but servers do not, nor do
 * clients whose version file names none, or one from before the makers knew.
 * @param minecraft a name that tells nothing, such as "3D Shareware", counts as a version that needs it
 * @returns nothing for versions that only write what is said
 */
export function getSafeLog(minecraft: string): LogConfiguration | undefined {
  const isSnapshot = /^\d\dw/.test(minecraft)
  const release = /^\d+(\.\d+)+/.exec(minecraft)?.[0]
  const isSafeRelease = release && (compareDottedVersion(release, '1.7') < 0 || compareDottedVersion(release, '1.18.0') > 0)
  if (isSnapshot ? parseInt(minecraft) > 21 : isSafeRelease || FIRST_VERSIONS.test(minecraft)) return undefined
  // Before 1.12 nothing turns this off, so such lines are left out.
  const canWriteAll = !isSnapshot && release && compareDottedVersion(release, '1.12') >= 0
  return { name: 'safe-log.xml', content: createConfiguration(canWriteAll ? '' : LEAVE_OUT) }
}

/** Whether the configuration that a version brings keeps the game from it as the safe one does. */
export function isAsSafe(configuration: string, { content }: LogConfiguration): boolean {
  if (/<RegexFilter[^>]*\$[^>]*onMatch="DENY"/.test(configuration)) return true
  const isOff = configuration.includes('{nolookups}') && !/%[-.\d]*m(sg|essage)?(?![a-z]|\{nolookups\})/.test(configuration)
  return isOff && !content.includes(LEAVE_OUT)
}

const LEAVE_OUT = '<RegexFilter regex="(?s).*[$][{].*" onMatch="DENY" onMismatch="NEUTRAL"/>'

/** What the game's own servers have, but for the look-ups. The queue is for the server's window. */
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
