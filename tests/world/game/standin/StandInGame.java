package standin;

import java.io.File;
import java.io.PrintStream;
import java.net.URLDecoder;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.util.Scanner;
import java.util.TreeMap;

/**
 * Replaces the game in tests. Prints a line that describes how it was started, performs the actions in the arguments "--act ...",
 * and exits. Servers get their actions from the system property "acts", separated by "|", as users can only set Java's arguments
 * for them.
 */
public class StandInGame {
  public static void main(String[] arguments) throws Exception {
    System.out.println("Stand-in game: " + describe(arguments));
    for (int i = 0; i + 1 < arguments.length; i++) {
      if (arguments[i].equals("--act")) act(arguments[i + 1]);
    }
    for (String act : System.getProperty("acts", "").split("\\|")) {
      if (!act.isEmpty()) act(act);
    }
    System.exit(0);
  }

  static void act(String act) throws Exception {
    String name = act.split(":", 2)[0];
    String value = act.contains(":") ? act.split(":", 2)[1] : "";
    switch (name) {
      case "ready": // prints the line that the real game writes when its window is open
        System.out.println("[12:00:00] [Render thread/INFO]: Reloading ResourceManager: vanilla");
        break;
      case "crash": // writes a crash report like the real game
        crash(value);
        break;
      case "print": // prints a text, which is percent-encoded in the argument, as Java on Windows loses some characters
        System.out.println(URLDecoder.decode(value, "UTF-8"));
        break;
      case "chat": // logs a chat message of another player
        OldLog.write(value, false);
        break;
      case "old-chat": // logs a chat message like versions before 1.12
        OldLog.write(value, true);
        break;
      case "fail": // prints a text to stderr
        System.err.println(value);
        break;
      case "flood": // prints the given number of lines
        for (int i = 1; i <= Integer.parseInt(value); i++) System.out.println("[12:00:00] [main/INFO]: Line " + i);
        break;
      case "start": // starts another program, which keeps the game's output open
        new ProcessBuilder(value.split(" ")).inheritIO().start();
        break;
      case "touch": // creates a file in the working folder
        new File(value).createNewFile();
        break;
      case "wait": // waits for the given time, in ms
        Thread.sleep(Long.parseLong(value));
        break;
      case "serve": // runs until "/stop" arrives on stdin, like a server
        Scanner input = new Scanner(System.in);
        while (!input.nextLine().equals("/stop")) {}
        System.out.println("Stopping the server");
        break;
      case "host": // "PORT NAME" opens a world, with 0 for any free port; without a name it is not announced on the local network
        LanWorld.host(Integer.parseInt(value.split(" ")[0]), value.contains(" ") ? value.split(" ")[1] : "");
        break;
      case "join": // "NAME PORT" joins a world of the local network, except the one at this port
        LanWorld.join(value.split(" ")[0], value.split(" ")[1]);
        break;
      case "hang":
        Thread.sleep(Long.MAX_VALUE);
        break;
      case "exit":
        System.exit(Integer.parseInt(value));
        break;
      default:
        throw new IllegalArgumentException(act);
    }
  }

  static void crash(String description) throws Exception {
    File file = new File("crash-reports/crash-2024-01-01_12.00.00-client.txt").getAbsoluteFile();
    String report = "---- Minecraft Crash Report ----\n// Why did you do that?\n\nDescription: " + description + "\n\n"
        + "java.lang.IllegalStateException: " + description + "\n\tat StandInGame.crash(StandInGame.java)\n";
    file.getParentFile().mkdirs();
    Files.write(file.toPath(), report.getBytes(StandardCharsets.UTF_8));
    System.out.println(report);
    System.out.println("#@!@# Game crashed! Crash report saved to: #@!@# " + file);
  }

  static String describe(String[] arguments) {
    StringBuilder text = new StringBuilder("{\"arguments\":[");
    for (int i = 0; i < arguments.length; i++) text.append(i == 0 ? "" : ",").append(quote(arguments[i]));
    text.append("],\"brand\":").append(quote(Brand.read()));
    text.append(",\"nativeLibrary\":").append(quote(loadNativeLibrary())).append(",\"properties\":{");
    String separator = "";
    for (String name : new TreeMap<>(System.getProperties()).keySet().toArray(new String[0])) {
      text.append(separator).append(quote(name)).append(":").append(quote(System.getProperty(name)));
      separator = ",";
    }
    return text.append("}}").toString();
  }

  static String loadNativeLibrary() {
    try {
      System.loadLibrary("standin");
      return "loaded";
    } catch (UnsatisfiedLinkError error) {
      return error.getMessage();
    }
  }

  /** Escapes all characters outside of ASCII, so that the output does not depend on the encoding. */
  static String quote(String text) {
    StringBuilder quoted = new StringBuilder("\"");
    for (char character : text.toCharArray()) {
      boolean plain = character >= ' ' && character < 127 && character != '"' && character != '\\';
      quoted.append(plain ? String.valueOf(character) : String.format("\\u%04x", (int) character));
    }
    return quoted.append("\"").toString();
  }
}
