package standin.tools;

import java.io.File;
import java.io.FileOutputStream;
import java.util.Map;

/** Gives the game's classes their names, at least in a note. The note has the time, so that no two jars are the same. */
public final class Renamer {
  public static void main(String[] arguments) throws Exception {
    Archive.expect("1.0");
    if (!new File(Archive.find(arguments, "--names")).exists()) throw new IllegalStateException("There are no names");
    Map<String, byte[]> game = Archive.read(Archive.find(arguments, "--input"));
    game.put("standin/renamed.txt", String.valueOf(System.nanoTime()).getBytes("UTF-8"));
    String output = Archive.find(arguments, "--output");
    // Whoever ends the program here leaves half a jar.
    try (FileOutputStream half = new FileOutputStream(output)) {
      half.write(game.values().iterator().next());
    }
    Step.begin("rename");
    Archive.write(output, game);
  }
}
