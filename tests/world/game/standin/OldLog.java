package standin;

import java.io.IOException;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Paths;
import java.util.regex.Matcher;
import java.util.regex.Pattern;

/**
 * Part of the tests' stand-in for the game: logs chat messages like versions up to 1.18. Unless Log4j is configured otherwise, it
 * evaluates text between "${" and "}".
 */
class OldLog {
  /**
   * Logs a chat message.
   * @param isFirst whether the game is older than 1.12, whose Log4j can only drop whole lines
   */
  static void write(String speech, boolean isFirst) throws IOException {
    String file = System.getProperty("log4j.configurationFile");
    String configuration = file == null ? "" : new String(Files.readAllBytes(Paths.get(file)), StandardCharsets.UTF_8);
    Matcher filter = Pattern.compile("<RegexFilter regex=\"([^\"]*)\" onMatch=\"DENY\"").matcher(configuration);
    if (filter.find() && speech.matches(filter.group(1))) return;
    boolean isPlain = !isFirst && configuration.contains("%msg{nolookups}");
    System.out.println("[12:00:00] [Server thread/INFO]: <Robin> " + (isPlain ? speech : speech.replaceAll("[$][{].*?[}]", "LOOKED UP")));
  }
}
