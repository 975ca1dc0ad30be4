package standin;

import java.io.File;
import java.io.PrintStream;
import java.net.URLDecoder;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.util.Scanner;
import java.util.TreeMap;

/**
 * Takes the place of the game in tests. First it prints one line that tells how it was started. Then it does what the
 * arguments "--act ..." ask for, in their order, and ends. A server gets no arguments from its player, but Java does: there,
 * "-Dacts=..." asks for the same, with a "|" between two.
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
      case "ready": // as the game does when its window is there
        System.out.println("[12:00:00] [Render thread/INFO]: Reloading ResourceManager: vanilla");
        break;
      case "crash": // as the game does when it cannot go on
        crash(value);
        break;
      case "print": // a text in the encoding that Java was told to use; written as in an address, as Windows' Java loses letters of its arguments
        System.out.println(URLDecoder.decode(value, "UTF-8"));
        break;
      case "chat": // what another player says
        OldLog.write(value, false);
        break;
      case "old-chat": // the same before 1.12
        OldLog.write(value, true);
        break;
      case "fail": // the same on the error output
        System.err.println(value);
        break;
      case "flood": // many lines
        for (int i = 1; i <= Integer.parseInt(value); i++) System.out.println("[12:00:00] [main/INFO]: Line " + i);
        break;
      case "start": // another program that keeps the output open
        new ProcessBuilder(value.split(" ")).inheritIO().start();
        break;
      case "touch": // a file in the working folder
        new File(value).createNewFile();
        break;
      case "wait": // milliseconds
        Thread.sleep(Long.parseLong(value));
        break;
      case "serve": // until the input asks to stop
        Scanner input = new Scanner(System.in);
        while (!input.nextLine().equals("/stop")) {}
        System.out.println("Stopping the server");
        break;
      case "host": // a world at the port, with 0 at any; the local network is told of it by the name behind
        LanWorld.host(Integer.parseInt(value.split(" ")[0]), value.contains(" ") ? value.split(" ")[1] : "");
        break;
      case "join": // a world of the local network by its name, but not the one at the port behind it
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

  /** Only ASCII, so that it reads the same in every encoding. */
  static String quote(String text) {
    StringBuilder quoted = new StringBuilder("\"");
    for (char character : text.toCharArray()) {
      boolean plain = character >= ' ' && character < 127 && character != '"' && character != '\\';
      quoted.append(plain ? String.valueOf(character) : String.format("\\u%04x", (int) character));
    }
    return quoted.append("\"").toString();
  }
}
