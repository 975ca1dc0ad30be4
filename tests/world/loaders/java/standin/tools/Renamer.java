package standin.tools;

import java.io.File;
import java.io.FileOutputStream;
import java.util.Map;

/** Adds a file in place of renaming the game's classes. It contains the time, so that each jar is different. */
public final class Renamer {
  public static void main(String[] arguments) throws Exception {
    Archive.expect("1.0");
    if (!new File(Archive.find(arguments, "--names")).exists()) throw new IllegalStateException("There are no names");
    Map<String, byte[]> game = Archive.read(Archive.find(arguments, "--input"));
    game.put("standin/renamed.txt", String.valueOf(System.nanoTime()).getBytes("UTF-8"));
    String output = Archive.find(arguments, "--output");
    // Writes an incomplete jar first, which remains if the program is killed here.
    try (FileOutputStream half = new FileOutputStream(output)) {
      half.write(game.values().iterator().next());
    }
    Step.begin("rename");
    Archive.write(output, game);
  }
}
